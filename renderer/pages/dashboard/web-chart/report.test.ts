/*
 * Runs sparse reports through `completeAnalysis` and checks what the figures and chart builders
 * make of them, so the filling of gaps and the formatting are tested together.
 */
import { expect, test } from 'vitest';
import { bandwidthTimeline, rateLimitItems } from './charts';
import { summaryFigures } from './figures';
import { completeAnalysis, type SentAnalysis } from './report';

const figures = (sent: SentAnalysis) => summaryFigures(completeAnalysis(sent)).map(({ value }) => value);

test('what a report leaves out counts as 0', () => {
  // Covers a null field, null records, a null list, absent keys and a list entry without its
  // counts.
  const sent = { summary: { total: null }, latency: null, minutes: null, topIps: [{ ip: '192.0.2.1' }] };
  expect(figures(sent).join('|')).toBe('0|0|0|0|0|0|0 ms|0 B|0 Mbps|0');
  const report = completeAnalysis(sent);
  expect(rateLimitItems(report).map(({ value }) => value)).toEqual([0, 0, 0, 0, 0, 0]);
  expect(report).toMatchObject({ minutes: [], topUrls: [], topIps: [{ requests: 0, bandwidth: 0 }] });
});

// Index 2 is the mean rate's place in `summaryFigures`; moving that figure breaks these cases.
test.each([
  [9.96, '10.0'],
  [1234.5, '1,235'],
])('a mean of %s requests a second reads %s', (avgQps, text) =>
  expect(figures({ summary: { avgQps } })[2]).toBe(text),
);

// The later bucket comes first on purpose, so any sorting would show.
test('buckets keep their order, and one without a length has no bandwidth', () => {
  const { minutes } = completeAnalysis({
    minutes: [
      { minute: 615, bytes: 15_000_000, secs: 60 },
      { minute: 5, bytes: 100, secs: 0 },
    ],
  });
  expect(bandwidthTimeline(minutes, 'minute')).toMatchObject({
    labels: ['10:15', '00:05'],
    datasets: [{ data: [2, 0] }],
  });
  expect(bandwidthTimeline(minutes, 'hour').labels).toEqual(['10:00', '00:00']);
});
