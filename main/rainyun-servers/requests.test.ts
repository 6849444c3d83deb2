/*
 * Sends server requests through the registered handlers to a test provider. The account lists the
 * calls it received, faults spoil its replies, and a spy on the logger shows what was logged. All
 * tests share one credential and one account, which is emptied before each test.
 */
import { globalAgent } from 'node:https';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { RequestName } from '@bridge/channels';
import { DNS_CREDENTIALS, startDnsProviders, type DnsProviders } from '../../test/peers/dns/providers';
import { NAT_SERVER, SERVER_PASSWORD } from '../../test/peers/rainyun-servers';
import { request } from '../../test/request';
import { addCredential } from '../../test/transfers';
import { database } from '../core/database';
import { logger } from '../core/logger';
import { settings } from '../core/settings';
import { registerRainyunServersIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

/**
 * Enough for every channel used here, so a test names only what it changes. An explicit null
 * replaces the valid value, while a key left out keeps it.
 */
const VALID = { credentialId: 1, serverId: 1001, action: 'start' };
const ask = <C extends RequestName>(channel: C, args: object = {}) => request(channel, { ...VALID, ...args });

const logError = vi.spyOn(logger, 'error').mockImplementation(() => {});
let providers: DnsProviders;
let account: DnsProviders['rainyunServers'];

// The database must be ready before the credential goes in. The provider's settings and its CA
// certificate must be in place before the first request, or the requests would not reach it or
// would fail on TLS.
beforeAll(async () => {
  await database.init();
  addCredential('rainyun-key', DNS_CREDENTIALS.rainyun.config);
  providers = await startDnsProviders();
  account = providers.rainyunServers;
  Object.assign(settings, providers.settings);
  globalAgent.options.ca = providers.caCert;
  registerRainyunServersIpc();
});
beforeEach(() => {
  // Setting the length empties the arrays in place, so the account goes on using the same ones.
  account.servers.length = 0;
  account.calls.length = 0;
  providers.faults.clear();
  logError.mockClear();
});
afterAll(() => providers.stop());

// Rows with two wrong values fix the order of the checks: credentialId before serverId, serverId
// before action, page before pageSize. The row with page 1000 shows that the limit itself is
// allowed. The padded keyword is one letter and 100 blanks, so its length must be checked before
// trimming.
test.each<[RequestName, object, string]>([
  ['rainyunServerDetail', { credentialId: null, serverId: null }, '缺少参数 credentialId'],
  ['rainyunServerDetail', { serverId: null }, '缺少参数 serverId'],
  ['rainyunServerPower', { serverId: '1/../2', action: '' }, 'serverId 必须为正整数'],
  ['rainyunServerList', { page: null, pageSize: 0 }, 'page 必须是正整数'],
  ['rainyunServerList', { page: 1001 }, 'page 不能超过 1000'],
  ['rainyunServerList', { page: 1000, pageSize: 101 }, 'pageSize 不能超过 100'],
  ['rainyunServerList', { searchType: 'ID' }, 'searchType 必须是以下值之一: id, ip, tag'],
  ['rainyunServerList', { keyword: 7 }, 'keyword 必须是字符串'],
  ['rainyunServerList', { keyword: 'k'.padEnd(101) }, 'keyword 长度不能超过 100 个字符'],
  ['rainyunServerUpdateTag', { tagName: '标'.repeat(33) }, 'tagName 长度不能超过 32 个字符'],
  ['rainyunServerUpdateTag', { tagName: ' 标 ' }, '标签至少 2 个字符，留空则清除'],
  ['rainyunServerPower', { action: '' }, '缺少参数 action'],
  ['rainyunServerPower', { action: 'restart' }, 'action 必须是以下值之一: start, stop, reboot'],
  ['rainyunServerVncUrl', { consoleType: null }, 'consoleType 必须是以下值之一: xtermjs, novnc'],
])('%s refuses %j without a request or a log entry', async (channel, wrong, message) => {
  await expect(ask(channel, wrong)).rejects.toThrow(message);
  expect(account.calls).toEqual([]);
  expect(logError).not.toHaveBeenCalled();
});

/**
 * Calls are compared as text, so the order of the keys in the options matters too.
 */
const listing = (filter: string, page = 1, perPage = 20) =>
  `GET /product/rcs/?options={"columnFilters":{${filter}},"sort":[],"page":${page},"perPage":${perPage}}`;

// The expected lines also pin the conversions: page '2' is sent as a number, keywords and tags are
// trimmed, 'REBOOT' is lowered, and a null tag is sent as an empty one.
test.each<[RequestName, object, string]>([
  ['rainyunServerList', {}, listing('"rcs.ID":""')],
  [
    'rainyunServerList',
    { searchType: 'ip', keyword: ' 1.2 ', page: '2', pageSize: 5 },
    listing('"main_ipv4":"1.2"', 2, 5),
  ],
  ['rainyunServerList', { searchType: 'tag', keyword: '官网&' }, listing('"tag":"官网&"')],
  ['rainyunServerPower', { serverId: '1001', action: 'REBOOT' }, 'POST /product/rcs/1001/reboot'],
  ['rainyunServerUpdateTag', { tagName: ' 官网 ' }, 'PATCH /product/rcs/1001/tag {"tag_name":"官网"}'],
  ['rainyunServerUpdateTag', { tagName: null }, 'PATCH /product/rcs/1001/tag {"tag_name":""}'],
  ['rainyunServerVncUrl', {}, 'GET /product/rcs/1001/vnc?console_type=xtermjs'],
  ['rainyunServerVncUrl', { consoleType: 'noVNC' }, 'GET /product/rcs/1001/vnc?console_type=novnc'],
])('%s with %j sends one request', async (channel, args, sent) => {
  // The VNC rows need the link, since the service throws when a reply has none.
  account.add({ consoleUrl: 'https://console.rainyun.com/1001' });
  await ask(channel, args);
  expect(account.calls).toEqual([sent]);
});

test('a page tells whether more follows', async () => {
  // With 20 per page, page 2 reaches record 40. Of 40 records nothing follows, as 40 < 40 is
  // false; the 41st makes it true.
  for (let count = 0; count < 40; count++) account.add();
  expect(await ask('rainyunServerList', { page: 2 })).toMatchObject({ total: 40, page: 2, hasMore: false });
  account.add();
  expect(await ask('rainyunServerList', { page: 2 })).toMatchObject({ total: 41, hasMore: true });
  expect(await ask('rainyunServerList', { keyword: '9'.repeat(9) })).toMatchObject({
    total: 0,
    records: [],
  });
});

test('list and detail carry what the page shows, and never the password', async () => {
  account.add(NAT_SERVER);
  // A server whose nested parts are all null must still be listed instead of failing the whole
  // page.
  account.add({ Node: null, Plan: null, OsInfo: null, UsageData: null });
  const list = await ask('rainyunServerList');
  expect(list.records[0]).toMatchObject({
    NodeChineseName: '香港 3 号',
    OsChineseName: 'Debian 12',
    PlanChargeType: 'package_traffic',
    PlanTrafficBaseGb: 500,
    Usage: { DiskTotal: 40 * 2 ** 30, DiskUsed: 12 * 2 ** 30 },
  });
  expect(list.records[1]).toMatchObject({ NatPublicIP: '', NATSpareDomain: '' });
  // toEqual ignores undefined properties, so this accepts a usage whose fields are all undefined.
  expect(list.records[1]!.Usage).toEqual({});

  const detail = await ask('rainyunServerDetail');
  // The whole reply is compared, so an extra field with a value would fail the test.
  expect(detail).toEqual({
    EIPList: [],
    NatList: NAT_SERVER.NatList,
    NatPublicIP: '198.51.100.7',
    NatPublicDomain: 'nat.example.net',
    NATSpareDomain: 'spare.example.net',
  });
  // Searching the serialized replies finds the password at whatever depth it might appear.
  expect(JSON.stringify([list, detail])).not.toContain(SERVER_PASSWORD);
});

// The VNC row needs no fault: the server is added without a link, and the service itself throws.
test.each<[RequestName, string, object, string]>([
  ['rainyunServerList', '获取雨云服务器列表', { cut: true }, '请求雨云失败: 连接中断（aborted）'],
  ['rainyunServerUpdateTag', '修改雨云服务器标签', { refuse: '标签含有敏感词' }, '标签含有敏感词'],
  ['rainyunServerDetail', '获取雨云服务器详情', { missing: true }, '请求失败: 502 Bad Gateway'],
  ['rainyunServerPower', '雨云服务器电源操作', { refuse: '实例已锁定' }, '实例已锁定'],
  ['rainyunServerVncUrl', '获取雨云服务器 VNC 地址', {}, '获取 VNC 地址失败'],
])('a failure of %s is logged as %s and passed on', async (channel, title, fault, message) => {
  account.add();
  providers.faults.set('/', fault);
  await expect(ask(channel)).rejects.toThrow(message);
  // Exactly one entry is expected, with the same message that the caller gets.
  expect(logError.mock.calls).toEqual([[title, message]]);
});
