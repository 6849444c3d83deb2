/*
 * Splits port ranges into single rows and joins them again, which has to give back the rows it
 * began with.
 */
import { expect, test } from 'vitest';
import { joinPorts, singlePorts } from './portRanges';

const row = (containerPort: string, hostPort: string) => ({ containerPort, hostIp: '0.0.0.0', hostPort });

test.each([
  [row('30000-32767/udp', '40000-42767'), 2768],
  [row('20-30', ''), 11],
  [row('80', '8000-8005'), 1],
  // docker's own client refuses these, and so does the engine.
  [row('80-81', '8000'), 1],
  [row('81-80', ''), 1],
])('%j is sent as %i ports and shown as one row again', (range, count) => {
  // Eleven is the shortest run that is joined, as up to ten ports keep their rows. A range that is
  // not split comes back untouched.
  const single = singlePorts(range);
  expect(single).toHaveLength(count);
  expect(joinPorts(single)).toEqual([range]);
});

test('a few ports keep their rows; only those that succeed one another on both sides and in one protocol are joined', () => {
  const few = [row('80', '8080'), row('81', '8081'), row('443', '8000-8010'), row('444', '8001')];
  expect(joinPorts(few)).toEqual(few);
  const many = singlePorts(row('20-30/tcp', '20-30'));
  const others = singlePorts(row('20-30/udp', '21-31'));
  // The two protocols alternate, so a run has to be found by its next expected port and not by
  // neighbouring rows.
  const mixed = many.flatMap((port, index) => [port, others[index]!]);
  expect(joinPorts([...few, ...mixed])).toEqual([
    ...few,
    row('20-30/tcp', '20-30'),
    row('20-30/udp', '21-31'),
  ]);
});
