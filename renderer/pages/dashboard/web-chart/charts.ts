/*
 * Turns a completed report into doughnut items and into the data and options of chart.js line
 * charts. Each timeline takes its labels and its values from the same bucket array in the order
 * given, so the two stay aligned by index. Buckets are neither sorted nor filled in here.
 */
import type { ChartOptions } from 'chart.js';
import type { DoughnutItem } from '@/components/charts/DoughnutCard.vue';
import { formatBandwidth } from '@/lib/numbers';
import type { ReportQuery } from './api';
import type { CaddyLogAnalysis, CaddyLogBucket } from './report';

type Granularity = ReportQuery['granularity'];

const BLUE = '#60a5fa';
const GREEN = '#34d399';
const AMBER = '#fbbf24';
const ORANGE = '#f97316';
const RED = '#f87171';
const VIOLET = '#a78bfa';
const GREY = '#94a3b8';

export const statusItems = ({ summary }: CaddyLogAnalysis): DoughnutItem[] => [
  { label: '200', value: summary.status200, color: GREEN },
  { label: '429', value: summary.status429, color: AMBER },
  { label: '444', value: summary.status444, color: RED },
  { label: '其他', value: summary.statusOther, color: GREY },
];

export const rateLimitItems = ({ rateLimitDistribution: outcomes }: CaddyLogAnalysis): DoughnutItem[] => [
  { label: '放行', value: outcomes.normal, color: GREEN },
  { label: '站点限流', value: outcomes.site, color: ORANGE },
  { label: 'IP限流', value: outcomes.ip, color: AMBER },
  { label: '未验证', value: outcomes.unverified, color: VIOLET },
  { label: '整机限制', value: outcomes.global, color: RED },
  { label: 'PoW挑战', value: outcomes.powChallenge, color: BLUE },
];

const twoDigits = (value: number) => String(value).padStart(2, '0');

/**
 * Minute 615 is labelled 10:15 when minutes are shown. By the hour the minutes are forced to 00,
 * so the same bucket reads 10:00 wherever in the hour it begins.
 */
const labelsOf = (buckets: CaddyLogBucket[], granularity: Granularity) =>
  buckets.map(
    ({ minute }) =>
      `${twoDigits(Math.floor(minute / 60))}:${twoDigits(granularity === 'hour' ? 0 : minute % 60)}`,
  );

const line = (color: string, filled: boolean) => ({
  borderColor: color,
  borderWidth: filled ? 2 : 1.5,
  backgroundColor: `color-mix(in srgb, ${color} 8%, transparent)`,
  fill: filled,
  pointBackgroundColor: color,
  pointRadius: 0,
  tension: 0.3,
});

/**
 * `as const` keeps each `field` a literal bucket key, which lets `bucket[field]` below be typed as
 * a number. The `total` entry is the one drawn filled and with the thicker line.
 */
export const REQUEST_SERIES = [
  { field: 'total', label: '总请求', legend: 'ALL', color: BLUE },
  { field: 'status200', label: '200', legend: '200', color: GREEN },
  { field: 'status429', label: '429', legend: '429', color: AMBER },
  { field: 'status444', label: '444', legend: '444', color: RED },
] as const;

export const requestTimeline = (buckets: CaddyLogBucket[], granularity: Granularity) => ({
  labels: labelsOf(buckets, granularity),
  datasets: REQUEST_SERIES.map(({ field, label, color }) => ({
    label,
    data: buckets.map((bucket) => bucket[field]),
    ...line(color, field === 'total'),
  })),
});

export const REQUEST_OPTIONS: ChartOptions<'line'> = { plugins: { legend: { display: false } } };

/**
 * Decimal megabits: 15,000,000 bytes in 60 seconds are 250,000 bytes a second, or 2 Mbps. A bucket
 * of no length gives 0, since the division would put Infinity or NaN on the chart.
 */
const bytesToMbps = ({ bytes, secs }: CaddyLogBucket) => (secs > 0 ? (bytes / secs / 1_000_000) * 8 : 0);

export const bandwidthTimeline = (buckets: CaddyLogBucket[], granularity: Granularity) => ({
  labels: labelsOf(buckets, granularity),
  datasets: [{ label: '带宽', data: buckets.map(bytesToMbps), ...line(VIOLET, true) }],
});

/**
 * Accepts null because chart.js types a parsed point's `y` that way. Tooltip and axis share it so
 * that both use the same units.
 */
export const bandwidthText = (mbps: number | null) => formatBandwidth(mbps, { kilobits: true });

/**
 * Tick values may be typed as strings, hence the `Number` before formatting.
 */
export const BANDWIDTH_OPTIONS: ChartOptions<'line'> = {
  plugins: {
    legend: { display: false },
    tooltip: { callbacks: { label: ({ parsed }) => bandwidthText(parsed.y) } },
  },
  scales: { y: { beginAtZero: true, ticks: { callback: (value) => bandwidthText(Number(value)) } } },
};
