import type { RequestListener } from 'node:http';
import { globalAgent } from 'node:https';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { COMPONENT_TYPES } from '@bridge/version';
import { startHttps } from '../../test/peers/https';
import { logger } from '../core/logger';
import { settings } from '../core/settings';
import { checkVersion, formatBuildDate } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

const answer = vi.fn<RequestListener>();
let service: Awaited<ReturnType<typeof startHttps>>;
beforeAll(async () => {
  logger.init();
  service = await startHttps(answer);
  globalAgent.options.ca = service.caCert;
});
afterEach(() => {
  vi.useRealTimers();
  answer.mockReset();
});
afterAll(() => service.stop());

/** A moment so late that nothing read before still counts. */
let now = Date.now();
function publish(reply: unknown, status = 200): void {
  answer.mockImplementation((_request, response) => {
    response.writeHead(status).end(typeof reply === 'string' ? reply : JSON.stringify(reply));
  });
  vi.useFakeTimers({ now: (now += 200_000), toFake: ['Date'] });
}

test('one request answers everybody for a minute', async () => {
  await expect(checkVersion('desktop')).rejects.toThrow('versionServiceOrigin');
  settings.versionServiceOrigin = service.origin;

  const built = '2025-03-07T01:05:00Z';
  const components = Object.fromEntries(
    COMPONENT_TYPES.map((type) => [type, { version: 3, build_date: built }]),
  );
  publish({ components });
  const versions = await Promise.all(COMPONENT_TYPES.map(checkVersion));
  expect(versions).toEqual(
    COMPONENT_TYPES.map(() => ({
      version: '3',
      build_date: built,
      build_date_formatted: formatBuildDate(built),
    })),
  );
  vi.setSystemTime(now + 59_000);
  await checkVersion('node');
  expect(answer).toHaveBeenCalledTimes(1);
  expect(answer.mock.calls[0]![0].url).toBe('/versions');
  vi.setSystemTime(now + 61_000);
  await checkVersion('node');
  expect(answer).toHaveBeenCalledTimes(2);
});

test('says why there is no version', async () => {
  const failures: [message: string, reply: unknown, status?: number][] = [
    ['请求失败，HTTP 503', 'busy', 503],
    ['响应数据解析失败: ', '<html>'],
    ['聚合接口响应缺少 components 字段', { components: null }],
    ['该组件版本暂未获取到，请稍后重试', { components: { node: {} } }],
  ];
  for (const [message, reply, status] of failures) {
    publish(reply, status);
    await expect(checkVersion('node')).rejects.toThrow(message);
    expect(logger.getList().map(({ content }) => content)).toContainEqual(
      expect.stringContaining(`检查 node 版本失败: ${message}`),
    );
  }
  const written = logger.getList().length;
  expect(() => checkVersion('desktop ')).toThrow(
    '无效的版本类型: desktop ，仅支持 desktop, l2, monitor, node, qel, vmnode',
  );
  expect(logger.getList()).toHaveLength(written);
});

test('gives up on a service that switches protocols', async () => {
  publish('');
  answer.mockImplementation((_request, response) => {
    response.writeHead(101, { connection: 'Upgrade', upgrade: 'websocket' }).end();
  });
  await expect(checkVersion('node')).rejects.toThrow('HTTP 101');
});

test('gives up on a service that falls silent', async () => {
  vi.useFakeTimers({ now: (now += 200_000), toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const check = expect(checkVersion('node')).rejects.toThrow('请求超时');
  await vi.waitFor(() => expect(answer).toHaveBeenCalled(), 15_000);
  vi.advanceTimersByTime(10_000);
  await check;
});

test('build dates read as local time', () => {
  expect(formatBuildDate(new Date(2025, 2, 7, 9, 5).toISOString())).toBe('2025-3-7 09:05:00');
  expect(formatBuildDate('nightly')).toBe('nightly');
  expect(formatBuildDate('')).toBe('');
});
