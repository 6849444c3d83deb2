import { globalAgent } from 'node:https';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { startResolvers } from '../../../test/peers/acme/resolvers';
import { settings } from '../../core/settings';
import { waitForTxt, type WaitOptions } from './propagation';

vi.mock('electron', () => import('../../../test/electron-stub'));

const NAME = '_acme-challenge.example.com';
const txt = vi.fn<() => string[]>(() => []);
let resolvers: Awaited<ReturnType<typeof startResolvers>>;

const wait = (options: WaitOptions = {}) => waitForTxt(NAME, 'value', { intervalMs: 1, ...options });

beforeAll(async () => {
  resolvers = await startResolvers({ txt });
  Object.assign(settings, resolvers.settings);
  globalAgent.options.ca = resolvers.caCert;
});
afterEach(() => {
  vi.useRealTimers();
  txt.mockReset();
  resolvers.faults.clear();
  resolvers.calls.length = 0;
});
afterAll(() => resolvers.stop());

test('resolvers that reply are asked until one of them shows the value', async () => {
  resolvers.faults.set('/resolve', { refuse: '' });
  txt.mockImplementation(() => (resolvers.calls.length > 12 ? ['other', 'value'] : ['other']));
  expect(await wait()).toBe(true);
  expect(resolvers.calls).toContain(`/dns-query?name=${NAME}&type=TXT`);
});

test('a value that never shows ends the check when the time is up', async () => {
  expect(await wait({ maxWaitMs: 50 })).toBe(false);
});

test.each([{ refuse: '' }, { cut: true }])('three rounds of %j end the check', async (fault) => {
  txt.mockReturnValue(['value']);
  resolvers.faults.set('/', fault);
  expect(await wait()).toBe(false);
  expect(resolvers.calls).toHaveLength(9);
});

test('a silent resolver is abandoned after five seconds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { reached } = resolvers.faults.hold('/');
  const outcome = wait({ maxUnreachableRounds: 1 });
  await reached;
  vi.advanceTimersByTime(5000);
  expect(await outcome).toBe(false);
});

test('a cancel ends both a query and the pause after it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const cancel = new AbortController();
  const { reached } = resolvers.faults.hold('/');
  const outcome = wait({ signal: cancel.signal, intervalMs: 3_600_000 });
  await reached;
  cancel.abort();
  expect(await outcome).toBe(false);
});
