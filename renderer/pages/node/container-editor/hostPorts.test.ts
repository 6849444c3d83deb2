/*
 * Runs fixHostPorts with scripted random numbers, so that a draw of a taken port is certain to
 * occur.
 */
import { expect, test, vi } from 'vitest';
import type { ContainerRecord } from '@/features/containers/types';
import { fixHostPorts } from './hostPorts';

const row = (hostPort: string) => ({ containerPort: '80', hostIp: '127.0.0.1', hostPort });

test('only ports that the node would choose are named, each by a free one', () => {
  // The two zeros draw 20000, which is taken, and 0.9999999 draws 20000 + 12767 = 32767.
  vi.spyOn(Math, 'random').mockReturnValueOnce(0).mockReturnValueOnce(0).mockReturnValueOnce(0.9999999);
  const containers = [{ ports: ['0.0.0.0:20000->80/tcp', '443/tcp'] }] as ContainerRecord[];
  const rows = fixHostPorts([row('8080'), row(''), row('0'), row('8000-8010')], containers);
  const [kept, first, second, range] = rows.map(({ hostPort }) => hostPort);
  expect([kept, range]).toEqual(['8080', '8000-8010']);
  expect(first).toBe('32767');
  // The bounds are exclusive because both ends of the range are taken by now.
  expect(Number(second)).toBeGreaterThan(20_000);
  expect(Number(second)).toBeLessThan(32_767);
});
