import { expect, test } from 'vitest';
import { joinPorts, singlePorts } from './portRanges';

const row = (containerPort: string, hostPort: string) => ({ containerPort, hostIp: '0.0.0.0', hostPort });

test.each([
  [row('30000-32767/udp', '40000-42767'), 2768],
  [row('20-21', ''), 2],
  [row('80', '8000-8005'), 1],
  // docker's own client refuses these, and so does the engine.
  [row('80-81', '8000'), 1],
  [row('81-80', ''), 1],
])('%j is sent as %i ports and shown as one row again', (range, count) => {
  const single = singlePorts(range);
  expect(single).toHaveLength(count);
  expect(joinPorts(single)).toEqual([range]);
});

test('only ports that succeed one another on both sides and in one protocol are joined', () => {
  const apart = [row('80', '8080'), row('81', '8082'), row('82/udp', '8083'), row('443', '8000-8010')];
  expect(joinPorts([...apart, row('444', '8001')])).toEqual([...apart, row('444', '8001')]);
  const mixed = [row('20/tcp', '20'), row('20/udp', '20'), row('21/tcp', '21'), row('21/udp', '21')];
  expect(joinPorts(mixed)).toEqual([row('20-21/tcp', '20-21'), row('20-21/udp', '20-21')]);
});
