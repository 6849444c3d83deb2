import { createPrivateKey, X509Certificate } from 'node:crypto';
import { appendFileSync, readFileSync } from 'node:fs';
import { globalAgent } from 'node:https';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startIssuancePeers, type IssuancePeers } from '../../../test/peers/acme/issuance';
import { startLine, type Mishap } from '../../../test/peers/acme/line';
import { DNS_CREDENTIALS } from '../../../test/peers/dns/providers';
import { startHttps } from '../../../test/peers/https';
import { freePort } from '../../../test/peers/port';
import { request } from '../../../test/request';
import { database } from '../../core/database';
import { logger } from '../../core/logger';
import { settings } from '../../core/settings';
import { create } from '../../credential/store';
import { upsert } from '../../service-credential/store';
import { taskManager } from '../../task/manager';
import { registerCertificateIpc } from '../requests';
import { detail, simpleList } from '../store';

vi.mock('electron', () => import('../../../test/electron-stub'));
/** Pauses last a moment and move the clock, whatever they ask for. */
const pause = vi.hoisted(() => vi.fn<typeof import('node:timers/promises').setTimeout>());
vi.mock('node:timers/promises', async (importOriginal) => {
  const { setTimeout } = await importOriginal<typeof import('node:timers/promises')>();
  pause.mockImplementation((milliseconds = 0, value, options) => {
    vi.setSystemTime(Date.now() + milliseconds);
    return setTimeout(10, value, options);
  });
  return { setTimeout: pause };
});

const domain = 'example.com';
const AUTO = {
  tencent: { mode: 'auto', provider: 'tencent', credentialId: 1 },
  aliyun: { mode: 'auto', provider: 'aliyun', credentialId: 2 },
  rainyun: { mode: 'auto', provider: 'rainyun', credentialId: 3, domainId: 1 },
};

const executeTask = vi.spyOn(taskManager, 'executeTask');
const logError = vi.spyOn(logger, 'error');
let peers: IssuancePeers;
let line: Awaited<ReturnType<typeof startLine>>;

/** Each test takes a host of its own: the CA remembers the names that it has validated. */
async function start(host: string, how: object) {
  const { taskId } = await request('certificateAcmeApply', { name: '证书', domain, host, ...how });
  const task = taskManager.getTask(taskId)!;
  const running = executeTask.mock.results.at(-1)!.value as Promise<void>;
  return { taskId, ended: running.then(() => ({ ...task, log: task.logs.map(({ message }) => message) })) };
}
const issue = async (host: string, how: object) => (await start(host, how)).ended;
const preview = async (host: string) =>
  (await request('certificateAcmeOrder', { domain, host })).challenges[0]!;

async function expectStored(name: string) {
  const { pem, key, domains } = detail(simpleList()[0]?.id);
  expect(domains).toBe(JSON.stringify([name]));
  expect(new X509Certificate(pem).checkPrivateKey(createPrivateKey(key))).toBe(true);
  expect(await peers.pebble.hasIssued(pem)).toBe(true);
}

beforeAll(async () => {
  await database.init();
  for (const { name, type, config } of Object.values(DNS_CREDENTIALS))
    create({ name, type, config: JSON.stringify(config), enabled: 1 });
  peers = await startIssuancePeers();
  line = await startLine(peers.pebble);
  appendFileSync(peers.caFile, line.caCert);
  registerCertificateIpc();
});
beforeEach(() => {
  Object.assign(settings, peers.settings);
  globalAgent.options.ca = readFileSync(peers.caFile, 'utf8');
});
afterEach(() => {
  database.run('DELETE FROM certificates');
  peers.zone.records.length = 0;
  peers.providers.calls.length = 0;
  peers.providers.faults.clear();
  peers.resolvers.faults.clear();
  peers.providers.hideNewIds(false);
  peers.nameServer.lie(false);
});
afterAll(() => Promise.all([peers.stop(), line.stop()]));

test('an automatic issuance of a wildcard, step by step', async () => {
  const task = await issue('*', AUTO.tencent);
  expect(task).toMatchObject({ status: 'completed', name: '申请证书 *.example.com', type: 'acme-apply' });
  expect(task.log).toEqual([
    '开始申请证书: *.example.com',
    '订单创建成功',
    'TXT 记录已添加: _acme-challenge.example.com',
    'DoH 自查: _acme-challenge.example.com',
    'DNS 记录已传播',
    expect.stringMatching(/^CA 会从多个地点查询记录，\d+ 秒后提交验证$/),
    '已通知 CA 验证: example.com',
    '验证通过: example.com',
    '证书签发成功',
    '清理 DNS TXT 记录',
    '写入证书库',
    `证书已保存: id=${simpleList()[0]!.id}`,
  ]);
  await expectStored('*.example.com');
  expect(peers.zone.records).toEqual([]);
});

test.each([
  ['aliyun', '@', 'example.com', false],
  ['rainyun', '*.a', '*.a.example.com', false],
  ['tencent', 'b.c', 'b.c.example.com', true],
  ['aliyun', 'd', 'd.example.com', true],
  ['rainyun', 'e', 'e.example.com', true],
] as const)(
  '%s, host %s gives %s and leaves no record (id hidden: %s)',
  async (provider, host, name, hidden) => {
    peers.providers.hideNewIds(hidden);
    const foreign = peers.zone.add({ host: `_acme-challenge.${host}`, type: 'TXT', value: 'foreign' });
    expect((await issue(host, AUTO[provider])).message).toBe('任务执行完成');
    await expectStored(name);
    expect(peers.zone.records).toEqual([foreign]);
  },
);

test.each(['tencent', 'aliyun'] as const)(
  '%s: a Chinese name is certified in its ASCII form',
  async (provider) => {
    const zone = 'xn--fiq06l2rdsvs.xn--fiqs8s';
    peers.zone.domains.push(zone);
    onTestFinished(() => void peers.zone.domains.pop());
    const chinese = { ...AUTO[provider], domain: '中文域名.中国' };
    expect((await issue(`网站.${provider}`, chinese)).message).toBe('任务执行完成');
    await expectStored(`xn--5tzm5g.${provider}.${zone}`);
    expect(peers.zone.records).toEqual([]);
  },
);

test.each(['tencent', 'aliyun', 'rainyun'] as const)(
  '%s: goes on with the record that an interrupted issuance left, and removes it',
  async (provider) => {
    const { zone } = peers;
    for (let other = 0; other < 120; other++)
      zone.add({ host: `_acme-challenge.left${other}`, type: 'TXT', value: 'x' });
    const add = zone.add;
    vi.spyOn(zone, 'add').mockImplementationOnce((record) => {
      add(record);
      return add(record);
    });
    expect(await issue(`left-${provider}`, AUTO[provider])).toMatchObject({ status: 'completed' });
    expect(zone.records).toHaveLength(120);
  },
);

test('a second certificate for a validated name needs no record and no pause for one', async () => {
  await issue('twice', AUTO.aliyun);
  peers.providers.calls.length = 0;
  const { status, log } = await issue('twice', AUTO.aliyun);
  expect([status, log.join()]).toEqual(['completed', expect.not.stringContaining('秒后')]);
  expect(peers.providers.calls).toEqual([]);
  expect(simpleList().map(({ name }) => name)).toEqual([expect.stringMatching(/^证书-/), '证书']);
});

test('a manual issuance continues the order of its preview, under the one account of overlapping requests', async () => {
  upsert(0, 'acme_account', 'letsencrypt', 'not JSON');
  const [shown, again, other] = await Promise.all([preview('manual'), preview('manual'), preview('other')]);
  expect(shown).toMatchObject({ identifier: 'manual.example.com', txtHost: '_acme-challenge.manual' });
  expect([again, await preview('manual'), await preview('other')]).toEqual([shown, shown, other]);

  settings.acmeDirectoryUrl = `https://127.0.0.1:${await freePort()}/dir`;
  await expect(preview('manual')).rejects.toThrow('无法连接证书颁发机构: 连接被拒绝');
  expect(logError).toHaveBeenLastCalledWith('证书管理', expect.stringMatching(/^ACME 下单失败: 无法连接/));
  Object.assign(settings, peers.settings);

  const record = peers.zone.add({ host: shown.txtHost, type: 'TXT', value: shown.txtValue });
  expect((await issue('manual', { mode: 'manual', provider: 'ignored' })).status).toBe('completed');
  await expectStored('manual.example.com');
  expect(peers.zone.records).toEqual([record]);
});

test("a refused validation shows the CA's reason and removes the record", async () => {
  peers.nameServer.lie();
  const { status, message, log } = await issue('refused', AUTO.rainyun);
  expect([status, message]).toEqual(['failed', 'Correct value not found for DNS challenge']);
  expect(log.slice(-2)).toEqual(['清理 DNS TXT 记录', `错误: ${message}`]);
  expect([peers.zone.records, simpleList()]).toEqual([[], []]);
});

test('after a refused manual issuance the preview places a new order', async () => {
  const { txtHost, txtValue } = await preview('retry');
  peers.zone.add({ host: txtHost, type: 'TXT', value: txtValue });
  peers.nameServer.lie();
  expect((await issue('retry', { mode: 'manual' })).status).toBe('failed');
  expect((await preview('retry')).txtValue).not.toBe(txtValue);
});

test.each([
  ['the record is being added', () => peers.providers.faults.hold('/aliyun/create')],
  ['the resolvers are asked', () => peers.resolvers.faults.hold('/')],
])('a cancel while %s removes the record and asks the CA for nothing', async (_when, hold) => {
  const gate = hold();
  const { taskId, ended } = await start('cancelled', AUTO.aliyun);
  await gate.reached;
  taskManager.cancelTask(taskId);
  await gate.release();
  const { status, log } = await ended;
  expect([status, log.at(-1)]).toEqual(['cancelled', '清理 DNS TXT 记录']);
  expect(log.join()).not.toContain('CA');
  expect([peers.zone.records, simpleList()]).toEqual([[], []]);
});

test('a record that cannot be removed does not cost the certificate', async () => {
  peers.providers.faults.set('/tencent/delete', { refuse: '没有权限' });
  const { status, log } = await issue('kept', AUTO.tencent);
  expect(status).toBe('completed');
  expect(log).toContain('清理 TXT 记录失败（不影响证书）: 没有权限');
  await expectStored('kept.example.com');
});

test.each([
  [{ ...AUTO.rainyun, domainId: undefined }, '雨云服务需要 domainId 参数'],
  [{ ...AUTO.aliyun, credentialId: 1 }, '不支持的凭证类型'],
])('%j is accepted, and its task fails', async (how, message) => {
  expect(await issue('failing', how)).toMatchObject({ status: 'failed', message });
  expect(peers.providers.calls).toEqual([]);
});

test('a CA that is down or silent fails in Chinese, without retries', async () => {
  const respond = vi.fn<Parameters<typeof startHttps>[0]>((_request, reply) => reply.writeHead(500).end());
  const authority = await startHttps(respond);
  onTestFinished(authority.stop);
  settings.acmeDirectoryUrl = `${authority.origin}/dir`;
  globalAgent.options.ca = authority.caCert;
  expect((await issue('down', AUTO.aliyun)).message).toBe('证书颁发机构暂时不可用: HTTP 500');
  expect(respond).toHaveBeenCalledOnce();

  const limit = new AbortController();
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(limit.signal);
  respond.mockImplementation(() => limit.abort());
  await expect(preview('down')).rejects.toThrow('无法连接证书颁发机构: 请求超时');
  expect(timeout).toHaveBeenCalledWith(30_000);
});

const busy = (retryAfter?: string) => ({ retryAfter });

test.each<[string, ...Parameters<typeof line.upset>]>([
  ['the order is pending for a while', '/my-order/', { says: { status: 'pending' } }],
  ['its request does not arrive', '/finalize-order/', 'lost', busy(), 'lost'],
  ['the reply to its request is lost', '/finalize-order/', 'unanswered'],
  ['its download breaks off', '/certZ/', 'unanswered', busy(), 'lost'],
  ['the CA is busy for long', '/certZ/', ...Array<Mishap>(5).fill(busy('3600'))],
])('a certificate is not lost when %s', async (when, path, ...mishaps) => {
  Object.assign(settings, line.settings);
  line.upset(path, ...mishaps);
  const host = `line${when.length}`;
  expect((await issue(host, AUTO.aliyun)).message).toBe('任务执行完成');
  await expectStored(`${host}.example.com`);
});

test('an order that the CA gives up ends the task at once', async () => {
  Object.assign(settings, line.settings);
  line.upset('/finalize-order/', { says: { status: 'invalid', error: { detail: 'CAA forbids it' } } });
  expect(await issue('invalid', AUTO.aliyun)).toMatchObject({ status: 'failed', message: 'CAA forbids it' });
});

test('a busy CA is left alone for as long as it says', async () => {
  Object.assign(settings, line.settings);
  line.upset('/order-plz', busy('120'), busy(new Date(Date.now() + 3_600_000).toUTCString()), busy());
  pause.mockClear();
  const { status, log } = await issue('busy', AUTO.aliyun);
  expect([status, log[1]]).toEqual([
    'completed',
    '证书颁发机构暂时不可用: Service busy; retry later.，120 秒后重试',
  ]);
  expect(pause.mock.calls.slice(0, 3).map(([milliseconds]) => milliseconds)).toEqual([
    120_000, 300_000, 30_000,
  ]);
});

test.each([
  ['a new record to reach every place', 1],
  ['a busy CA', 2],
])('a cancel does not wait for %s', async (_reason, cancelledPause) => {
  Object.assign(settings, line.settings);
  line.upset('/chalZ/', busy('300'));
  const gate = peers.resolvers.faults.hold('/');
  const { taskId, ended } = await start(`impatient${cancelledPause}`, AUTO.aliyun);
  await gate.reached;
  pause.mockClear();
  const wait = pause.getMockImplementation()!;
  onTestFinished(() => void pause.mockImplementation(wait));
  pause.mockImplementation((...args) => {
    if (pause.mock.calls.length === cancelledPause) taskManager.cancelTask(taskId);
    return wait(...args);
  });
  await gate.release();
  const { status, log } = await ended;
  expect([status, log.at(-1)]).toEqual(['cancelled', '清理 DNS TXT 记录']);
  expect([pause.mock.calls.length, peers.zone.records]).toEqual([cancelledPause, []]);
});

test('another CA gets an account of its own', async () => {
  for (const authority of [peers.pebble, line, peers.pebble]) {
    Object.assign(settings, authority.settings);
    expect(await preview('moved')).toMatchObject({ txtHost: '_acme-challenge.moved' });
  }
});

test.each([
  [{ mode: 'http' }, 'mode 必须为 auto 或 manual'],
  [{ domain: ' ', name: '' }, '缺少参数 domain'],
  [{ domain: 'a'.repeat(254) }, 'domain 长度不能超过 253 个字符'],
  [{ host: 'a b' }, '域名格式不正确'],
  [{ domain: 'example.com/shop' }, '域名格式不正确'],
  [{ host: 'a#b' }, '域名格式不正确'],
  [{ domain: 'example.com、example.org' }, '域名格式不正确'],
  [{ name: 'a'.repeat(65) }, 'name 长度不能超过 64 个字符'],
  [{ credentialId: undefined }, '缺少参数 credentialId'],
  [{ provider: 'constructor' }, 'auto 模式 provider 无效（仅支持 aliyun / tencent / rainyun）'],
])('application %# is refused without a log line', async (wrong, message) => {
  logError.mockClear();
  await expect(start('www', { ...AUTO.aliyun, ...wrong })).rejects.toThrow(message);
  expect(logError).not.toHaveBeenCalled();
});
