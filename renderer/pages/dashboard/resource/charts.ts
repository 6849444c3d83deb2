/*
 * Turns a monitor reply into the titles and data of the resource charts. A fixed table names the
 * field and colour of each line, and all charts share the same samples and time labels.
 */
import { filledLine } from '@/components/charts/lineOptions';
import { cssVariable } from '@/lib/cssVariable';
import { hourMinute } from '@/lib/times';
import type { MonitorPoint, MonitorReply } from './api';

type Figure = Exclude<keyof MonitorPoint, 'timestamp'>;

/**
 * Colours are names of CSS variables, looked up when the charts are built.
 */
const CHARTS: { title: string; series: [label: string, figure: Figure, color: string][] }[] = [
  { title: 'CPU 使用率 (%)', series: [['CPU 使用率', 'cpu_usage', '--ice']] },
  { title: '内存 使用率 (%)', series: [['内存 使用率', 'memory_usage', '--ice']] },
  {
    title: '网络带宽 (Mbps)',
    series: [
      ['上传速度', 'upload_mbps', '--ok'],
      ['下载速度', 'download_mbps', '--ice'],
    ],
  },
  { title: '磁盘 占用率 (%)', series: [['磁盘 占用', 'disk_usage', '--ice']] },
];

export function chartsOf({ points, monitor_data }: MonitorReply) {
  // The first real array wins, even an empty one; without any, the charts are drawn with no
  // points.
  const samples = [points, monitor_data].find(Array.isArray) ?? [];
  const labels = samples.map(({ timestamp }) => hourMinute(timestamp));
  return CHARTS.map(({ title, series }) => ({
    title,
    data: {
      labels,
      datasets: series.map(([label, figure, color]) => ({
        label,
        data: samples.map((sample) => sample[figure]),
        ...filledLine(cssVariable(color)),
        pointRadius: 2,
      })),
    },
  }));
}
