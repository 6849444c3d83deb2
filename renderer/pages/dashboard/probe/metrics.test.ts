/*
 * Checks the texts and tones of the probe figures and the point colours of the chart.
 */
import { expect, test } from 'vitest';
import { buildChartData, figuresOf } from './metrics';

// 98.99 reads 99.0% and is still a warning, because the tone is chosen from the unrounded number.
test.each([
  [99, '99.0%', 'success'],
  [98.99, '99.0%', 'warning'],
  [95, '95.0%', 'warning'],
  [0, '0.0%', 'danger'],
  [undefined, '-', undefined],
])('an uptime of %s reads %s in the colour %s', (uptime, value, tone) =>
  expect(figuresOf({ uptime })[0]).toEqual({ label: '可用率', value, tone }),
);

// Dropping the dashes leaves the one figure that has something to show.
test('a count of 0 is shown, a latency of 0 is not', () =>
  expect(figuresOf({ latency: { avg: 0 }, failed: 0 }).filter(({ value }) => value !== '-')).toMatchObject([
    { label: '失败', value: 0 },
  ]));

test('a period with a failed run has a red point', () => {
  const { datasets } = buildChartData([0, 2].map((failed) => ({ time: '', latency_avg: 5, failed })));
  expect(datasets[0]!.pointBackgroundColor).toEqual(['#60A5FA', '#F87171']);
});
