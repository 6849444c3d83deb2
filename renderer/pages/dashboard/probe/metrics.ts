/*
 * Prepares a probe task's measurements for display: the summary becomes a row of labelled figures,
 * the series a line chart. Missing values become dashes in the row, so an empty summary still
 * gives every figure.
 */
import type { ChartOptions } from 'chart.js';
import type { Figure } from '@/components/FigureBar.vue';
import { formatLatency } from '@/lib/numbers';
import type { ProbePoint, ProbeSummary } from './api';

export const SUCCESS_COLOR = '#60A5FA';
export const FAILURE_COLOR = '#F87171';

function uptimeFigure(uptime?: number): Figure {
  // Tests the type, not truthiness, so that an uptime of 0 reads 0.0% in danger instead of a dash.
  if (typeof uptime !== 'number') return { label: '可用率', value: '-' };
  // From 99 on is success, from 95 on a warning, anything lower danger.
  const tone = uptime >= 99 ? 'success' : uptime >= 95 ? 'warning' : 'danger';
  return { label: '可用率', value: `${uptime.toFixed(1)}%`, tone };
}

/**
 * Counts use ??, which keeps a 0; latencies go through formatLatency, which shows 0 as a dash.
 */
export const figuresOf = ({ uptime, latency, success, failed, total }: ProbeSummary): Figure[] => [
  uptimeFigure(uptime),
  { label: '平均延迟', value: formatLatency(latency?.avg) },
  { label: '最小延迟', value: formatLatency(latency?.min) },
  { label: '最大延迟', value: formatLatency(latency?.max) },
  { label: 'P95 延迟', value: formatLatency(latency?.p95), tone: 'warning' },
  { label: '成功', value: success ?? '-', tone: 'success' },
  { label: '失败', value: failed ?? '-', tone: 'danger' },
  { label: '总探测', value: total ?? '-', tone: 'primary' },
];

/** A series may have thousands of points, too many to move at every frame. */
export const CHART_OPTIONS: ChartOptions<'line'> = { animation: false };

export function buildChartData(series: ProbePoint[]) {
  // One colour per point, in the order of the series. A single failed run is enough, even where
  // the period has an average latency.
  const pointColors = series.map(({ failed }) => (failed > 0 ? FAILURE_COLOR : SUCCESS_COLOR));
  return {
    labels: series.map(({ time }) => time),
    datasets: [
      {
        label: '延迟 (ms)',
        data: series.map(({ latency_avg }) => latency_avg),
        borderColor: SUCCESS_COLOR,
        borderWidth: 2,
        backgroundColor: 'rgba(96, 165, 250, 0.1)',
        fill: true,
        tension: 0.3,
        pointRadius: 2,
        pointHoverRadius: 5,
        pointBackgroundColor: pointColors,
        pointBorderColor: pointColors,
      },
    ],
  };
}
