/*
 * Turns timing points into the properties of line chart cards. The chart tables name the lines,
 * metrics and colours, and `cardOf` joins one of them with the fetched series. It builds the
 * labels once, for both the chart data and the axis callback in `optionsOf`, so an index means the
 * same point in each.
 */
import type { ChartData, ChartOptions } from 'chart.js';
import type { EdgeOneTimingPoint, L7Metric, OriginPullMetric } from '@bridge/edgeone';
import { defaultLineOptions, filledLine } from '@/components/charts/lineOptions';
import { cssVariable } from '@/lib/cssVariable';
import { formatCount, formatTraffic } from '@/lib/numbers';
import { dayMinute, hourMinute } from '@/lib/times';

type Metric = L7Metric | OriginPullMetric;
export type Series = Partial<Record<Metric, EdgeOneTimingPoint[]>>;

/** The theme has fewer colours than the report has lines, so some lines blend two. */
type Line = [label: string, metric: Metric, color: string, blendedWith?: string];

interface ReportChart {
  title: string;
  format: (value: number) => string;
  /**
   * At least one line is required, because `cardOf` takes the time axis from the first.
   */
  lines: [Line, ...Line[]];
}

/**
 * Steps are of 1000, not 1024: 1.5e6 reads "1.50 Mbps". Gbps is the last step, and nothing below
 * zero is shown.
 */
export function formatBps(bits: number): string {
  if (bits >= 1e9) return `${(bits / 1e9).toFixed(2)} Gbps`;
  if (bits >= 1e6) return `${(bits / 1e6).toFixed(2)} Mbps`;
  if (bits >= 1e3) return `${(bits / 1e3).toFixed(2)} Kbps`;
  return `${bits > 0 ? Math.round(bits) : 0} bps`;
}

export const EDGE_CHARTS: ReportChart[] = [
  {
    title: '流量趋势',
    format: formatTraffic,
    lines: [
      ['响应流量', 'l7Flow_outFlux', '--ice'],
      ['请求流量', 'l7Flow_inFlux', '--ok'],
    ],
  },
  {
    title: '带宽趋势',
    format: formatBps,
    lines: [
      ['响应带宽', 'l7Flow_outBandwidth', '--warn'],
      ['请求带宽', 'l7Flow_inBandwidth', '--ice', '--bad'],
    ],
  },
  { title: '请求数趋势', format: formatCount, lines: [['请求数', 'l7Flow_request', '--ice', '--ok']] },
];

/**
 * Here outFlux is the request and inFlux the response, the reverse of the labels in `EDGE_CHARTS`.
 */
export const ORIGIN_CHARTS: ReportChart[] = [
  {
    title: '回源趋势',
    format: formatTraffic,
    lines: [
      ['回源请求流量', 'l7Flow_outFlux_hy', '--bad'],
      ['回源响应流量', 'l7Flow_inFlux_hy', '--ok', '--warn'],
    ],
  },
];

/**
 * These two are compared with the number of points, so they measure hours only when the points are
 * an hour apart.
 */
const HOURS_OF_A_DAY = 24;
const HOURS_OF_A_WEEK = 168;

/** One label for each point: its time while they are few, else its date where a day begins. */
export function buildLabels(points: EdgeOneTimingPoint[]): string[] {
  return points.map(({ time }, index) => {
    // Point times are in seconds, while dates and the time helpers take milliseconds.
    if (points.length <= HOURS_OF_A_DAY) return hourMinute(time * 1000);
    const date = new Date(time * 1000);
    // The hour is local. Points ten minutes apart give six equal labels after midnight, of which
    // the axis shows only the first.
    const isFirstHour = date.getHours() === 0;
    const beginsDay =
      points.length <= HOURS_OF_A_WEEK ? index === 0 || isFirstHour : isFirstHour && date.getMinutes() === 0;
    // Points without a label still get an empty string, which keeps the labels as long as the
    // points.
    return beginsDay ? `${date.getMonth() + 1}/${date.getDate()}` : '';
  });
}

function optionsOf(
  { format }: ReportChart,
  points: EdgeOneTimingPoint[],
  labels: string[],
): ChartOptions<'line'> {
  // The grid and tick settings are taken over from the defaults, and only the tick callback is
  // replaced.
  const { x } = defaultLineOptions().scales!;
  // The axis keeps only every so many ticks. Were the unlabelled ones counted, most dates would be among the dropped.
  const labelAt = (index: number) =>
    labels[index] && labels[index] !== labels[index - 1] ? labels[index] : null;
  return {
    plugins: {
      tooltip: {
        callbacks: {
          // The title comes from the point itself, because its label may be empty or a bare date.
          title: ([item]) => dayMinute((points[item!.dataIndex]?.time ?? 0) * 1000),
          label: ({ dataset, parsed }) => `${dataset.label}: ${format(parsed.y ?? 0)}`,
        },
      },
    },
    scales: {
      x: { grid: x!.grid, ticks: { ...x!.ticks, callback: (index) => labelAt(Number(index)) } },
      y: { ticks: { precision: 0, callback: (value) => format(Number(value)) } },
    },
  };
}

const colorOf = (color: string, blendedWith?: string) =>
  blendedWith
    ? `color-mix(in oklch, ${cssVariable(color)}, ${cssVariable(blendedWith)})`
    : cssVariable(color);

/** The properties of a chart's card. All its lines are drawn against the times of the first. */
export function cardOf(chart: ReportChart, series: Series = {}) {
  const [[, firstMetric]] = chart.lines;
  // Without the first metric there are no labels, whatever the other lines hold.
  const points = series[firstMetric] ?? [];
  const labels = buildLabels(points);
  const chartData: ChartData<'line', number[]> = {
    labels,
    datasets: chart.lines.map(([label, metric, color, blendedWith]) => ({
      label,
      data: series[metric]?.map(({ value }) => value) ?? [],
      ...filledLine(colorOf(color, blendedWith)),
      pointRadius: 0,
    })),
  };
  return { title: chart.title, chartData, chartOptions: optionsOf(chart, points, labels) };
}
