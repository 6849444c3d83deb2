/*
 * Compares a whole report with its expected text and checks the size formats it relies on. The
 * report's blank lines and line order are part of the comparison.
 */
import { expect, test } from 'vitest';
import { formatMemory, formatStorage, formatMonthlyTraffic, machineOf, UNKNOWN_MACHINE } from './machine';
import { formatSummary } from './report';

test('the assistant gets the figures as the agent sent them', () => {
  // Built over the placeholders, as a reply may lack either part. Here the download is missing
  // from the traffic and reads 0 MB.
  const machine = {
    ...UNKNOWN_MACHINE,
    ...machineOf({
      success: true,
      device_info: { CPUModel: 'EPYC', Cores: 8, MemorySizeMB: 15_988, DiskSizeMB: 204_800 },
      monthly_traffic: { upload: 512 },
    }),
  };
  // Memory and upload are left out, so neither may leave a heading or line. The deviation of 0
  // must still be printed, and the missing peak time of the download becomes a dash.
  const report = formatSummary(
    machine,
    { dayOffset: 2, granularity: 'minute', hour: 9 },
    {
      cpu: { avg: 41.234, min: 14, max: 66, peakTime: '18:00', stdDev: 0 },
      download: { avg: 33.8, max: 59.7 },
      disk: { avg: 57, min: 57, max: 57 },
    },
  );
  expect(report).toBe(`【服务器资源监控报告】

日期：2日前
数据粒度：按分钟（09 时）

== 机器配置 ==
CPU：EPYC, 8核
内存：15.61 GB
磁盘：200.0 GB
本月流量：上传 512.00 MB / 下载 0 MB

== CPU 使用率 ==
平均：41.234%，最低：14%，最高：66%
峰值时段：18:00
波动度（标准差）：0

== 网络带宽 ==
下载 - 平均：33.8 Mbps，峰值：59.7 Mbps（-）

== 磁盘 占用率 ==
平均：57%，最低：57%，最高：57%
`);
  // The hour is given but must not show when the granularity is hours.
  expect(formatSummary(machine, { dayOffset: 0, granularity: 'hour', hour: 9 }, {})).toContain(
    '日期：今日\n数据粒度：按小时\n',
  );
});

test('sizes read in the unit that their kind has', () => {
  const cases = [
    [formatMonthlyTraffic, { 0: '0 MB', 512: '512.00 MB', 2048: '2.00 GB', 1_048_576: '1.00 TB' }],
    [formatStorage, { 0: '0 GB', 512: '512 MB', 1536: '1.5 GB', 2_097_152: '2048.0 GB' }],
    [formatMemory, { 0: '0.00 GB', 512: '0.50 GB' }],
  ] as const;
  for (const [format, texts] of cases)
    for (const [size, text] of Object.entries(texts)) expect(format(Number(size))).toBe(text);
});
