/*
 * Checks how deep a page's chart settings mix with the defaults, using small literal objects in
 * place of the real look.
 */
import { expect, test } from 'vitest';
import { mergeLineOptions } from './lineOptions';

const defaults = {
  responsive: true,
  interaction: { mode: 'index', intersect: false },
  plugins: {
    legend: { display: true, align: 'end', labels: { color: 'grey', usePointStyle: true } },
    tooltip: { borderWidth: 1 },
  },
  scales: { x: { grid: { display: false } }, y: { beginAtZero: true } },
} as const;

test('a page changes the legend in part, but an axis and any other setting as a whole', () => {
  const own = {
    interaction: { mode: 'nearest' },
    plugins: { legend: { labels: { color: 'red' } }, title: { display: true } },
    scales: { y: { max: 100 } },
  } as const;
  // Mixing stops one level inside the legend: display and align survive, but the page's labels
  // replace the old ones, so usePointStyle is gone. Likewise y loses beginAtZero and interaction
  // loses intersect, while the untouched x axis stays.
  expect(mergeLineOptions(defaults, own)).toEqual({
    responsive: true,
    interaction: { mode: 'nearest' },
    plugins: {
      legend: { display: true, align: 'end', labels: { color: 'red' } },
      tooltip: { borderWidth: 1 },
      title: { display: true },
    },
    scales: { x: { grid: { display: false } }, y: { max: 100 } },
  });
});
