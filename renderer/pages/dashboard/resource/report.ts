/*
 * Writes a node's machine, chosen period and summaries as one plain text. Each helper returns an
 * array of lines, empty where there is nothing to tell, and formatSummary spreads them in order
 * and joins them.
 */
import { hourText } from '@/lib/times';
import type { MonitorSummary, PercentSummary, Period, SpeedSummary } from './api';
import type { Machine } from './machine';

/**
 * The closing empty string makes the blank line between blocks, so a missing summary leaves no
 * gap.
 */
function percentBlock(name: string, summary?: PercentSummary): string[] {
  if (!summary) return [];
  const { avg, min, max, peakTime, stdDev } = summary;
  return [
    `== ${name} ==`,
    `平均：${avg}%，最低：${min}%，最高：${max}%`,
    ...(peakTime ? [`峰值时段：${peakTime}`] : []),
    ...(typeof stdDev === 'number' ? [`波动度（标准差）：${stdDev}`] : []),
    '',
  ];
}

const speedLine = (name: string, summary?: SpeedSummary) =>
  summary
    ? [`${name} - 平均：${summary.avg} Mbps，峰值：${summary.max} Mbps（${summary.peakTime || '-'}）`]
    : [];

/**
 * The heading appears once either direction is known; the unknown one adds no line.
 */
function networkBlock({ upload, download }: MonitorSummary): string[] {
  if (!upload && !download) return [];
  return ['== 网络带宽 ==', ...speedLine('上传', upload), ...speedLine('下载', download), ''];
}

/** What the assistant is told about a node's day. */
export function formatSummary(
  machine: Machine,
  { dayOffset, granularity, hour }: Period,
  summary: MonitorSummary,
) {
  // An offset of 0 reads 今日, 2 reads 2日前. The hour is named just for minutes.
  return [
    '【服务器资源监控报告】',
    '',
    `日期：${dayOffset ? `${dayOffset}日前` : '今日'}`,
    `数据粒度：${granularity === 'minute' ? `按分钟（${hourText(hour)}）` : '按小时'}`,
    '',
    '== 机器配置 ==',
    `CPU：${machine.cpuModel}, ${machine.cpuCores}`,
    `内存：${machine.memory}`,
    `磁盘：${machine.disk}`,
    `本月流量：上传 ${machine.upload} / 下载 ${machine.download}`,
    '',
    ...percentBlock('CPU 使用率', summary.cpu),
    ...percentBlock('内存 使用率', summary.memory),
    ...networkBlock(summary),
    ...percentBlock('磁盘 占用率', summary.disk),
  ].join('\n');
}
