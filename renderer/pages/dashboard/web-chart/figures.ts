/*
 * Lays out a report's totals and latencies as labelled figures, in the order in which they are to
 * be shown. It expects a completed report, whose numbers are all present, and leaves the units to
 * the shared formatters. Status counts, the peak rate and parse errors are passed on as plain
 * numbers.
 */
import type { Figure } from '@/components/FigureBar.vue';
import { formatBandwidth, formatCount, formatLatency, formatTraffic, groupThousands } from '@/lib/numbers';
import type { CaddyLogAnalysis } from './report';

const formatMs = (milliseconds: number) => formatLatency(milliseconds, '0 ms');

/**
 * The limit of 10 is tested before rounding, so 9.96 keeps its decimal and reads 10.0, while
 * 1234.5 is rounded to 1235 and reads 1,235. Zero is answered first, or it would read 0.0.
 */
function formatQps(rate: number): string {
  if (!rate) return '0';
  return rate < 10 ? rate.toFixed(1) : groupThousands(Math.round(rate));
}

export const summaryFigures = ({ summary, latency }: CaddyLogAnalysis): Figure[] => [
  { label: '总请求', value: formatCount(summary.total), tone: 'primary' },
  { label: '峰值 QPS', value: summary.peakQps },
  { label: '平均 QPS', value: formatQps(summary.avgQps) },
  { label: 'HTTP 200', value: summary.status200, tone: 'success' },
  { label: 'HTTP 429', value: summary.status429, tone: 'warning' },
  { label: 'HTTP 444', value: summary.status444, tone: 'danger' },
  { label: '延迟 P50', value: formatMs(latency.p50) },
  { label: '总流量', value: formatTraffic(summary.totalBytes) },
  { label: '峰值带宽', value: formatBandwidth(summary.peakBandwidth) },
  { label: '解析错误', value: summary.parseErrors, tone: 'danger' },
];

export const latencyFigures = (latency: CaddyLogAnalysis['latency']): Figure[] => [
  { label: 'P50', value: formatMs(latency.p50), tone: 'success' },
  { label: 'P90', value: formatMs(latency.p90) },
  { label: 'P95', value: formatMs(latency.p95) },
  { label: 'P99', value: formatMs(latency.p99), tone: 'warning' },
  { label: 'Avg', value: formatMs(latency.avg) },
  { label: 'Max', value: formatMs(latency.max), tone: 'danger' },
];
