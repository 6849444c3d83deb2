import type { ChartOptions } from 'chart.js';
import { cssVariable } from '@/lib/cssVariable';

type LineOptions = ChartOptions<'line'>;

/** The look of a dataset that is a smooth line over a faint area. */
export const filledLine = (color: string) => ({
  borderColor: color,
  pointBackgroundColor: color,
  backgroundColor: `color-mix(in srgb, ${color} 10%, transparent)`,
  borderWidth: 2,
  tension: 0.4,
  fill: true,
});

/** How every line chart of the console looks unless its page says otherwise. */
export function defaultLineOptions(): LineOptions {
  return {
    responsive: true,
    maintainAspectRatio: false,
    plugins: {
      legend: {
        display: true,
        position: 'top',
        align: 'end',
        labels: { usePointStyle: true, boxHeight: 7 },
      },
      tooltip: {
        backgroundColor: cssVariable('--glass'),
        borderColor: cssVariable('--hairline-strong'),
        borderWidth: 1,
        titleColor: cssVariable('--text-strong'),
        bodyColor: cssVariable('--text'),
        usePointStyle: true,
      },
    },
    scales: {
      x: {
        grid: { display: false },
        ticks: { maxRotation: 0, autoSkip: true, maxTicksLimit: 24 },
      },
      y: { beginAtZero: true },
    },
    interaction: { mode: 'index', intersect: false },
  };
}

/** A page's settings replace the defaults whole, except that the legend and the tooltip mix and the other axis stays. */
export function mergeLineOptions(defaults: LineOptions, own: LineOptions): LineOptions {
  return {
    ...defaults,
    ...own,
    plugins: {
      ...defaults.plugins,
      ...own.plugins,
      legend: { ...defaults.plugins?.legend, ...own.plugins?.legend },
      tooltip: { ...defaults.plugins?.tooltip, ...own.plugins?.tooltip },
    },
    scales: { ...defaults.scales, ...own.scales },
  };
}
