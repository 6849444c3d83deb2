/*
 * Runs the EdgeOne requests through their registered handlers against a local test service and
 * checks what is sent, returned and logged. The service, the database and two credentials are set
 * up once; sites, recorded calls, faults and log entries are emptied before each test. Tests
 * therefore add the sites they need and can read the latest call through sent.
 */
import { globalAgent } from 'node:https';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { RequestName } from '@bridge/channels';
import { L7_METRICS, ORIGIN_PULL_METRICS } from '@bridge/edgeone';
import { startEdgeOne, type EdgeOne } from '../../test/peers/edgeone/service';
import { TENCENT_CREDENTIAL } from '../../test/peers/tencent';
import { request } from '../../test/request';
import { database } from '../core/database';
import { logger } from '../core/logger';
import { settings } from '../core/settings';
import { create } from '../credential/store';
import { registerEdgeoneIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

/**
 * The start equals 2024-03-04T16:00:00Z, which one of the refused cases uses as its end.
 */
const SPAN = { startTime: '2024-03-05T00:00:00+08:00', endTime: '2024-03-05T14:30:15+08:00' };
/** Valid arguments for every request. */
const ARGS = {
  credentialId: 1,
  zoneId: 'zone-example.com',
  ...SPAN,
  metric: 'l7Flow_request_domain',
  type: 'purge_all' as const,
};

const logError = vi.spyOn(logger, 'error').mockImplementation(() => {});
let edgeOne: EdgeOne;
/**
 * Needs at least one recorded call, and a later request replaces what it returns.
 */
const sent = () => edgeOne.calls.at(-1)!.parameters;

// The order of the two create calls matters: tests use ID 1 for the enabled credential and ID 2
// for the disabled one.
beforeAll(async () => {
  await database.init();
  const { type, config } = TENCENT_CREDENTIAL;
  create({ name: '腾讯云', type, config: JSON.stringify(config), enabled: 1 });
  create({ name: '已禁用', type, config: JSON.stringify(config), enabled: 0 });
  edgeOne = await startEdgeOne();
  Object.assign(settings, edgeOne.settings);
  globalAgent.options.ca = edgeOne.caCert;
  registerEdgeoneIpc();
});
// Setting length to 0 empties the arrays in place, so the service and the tests keep using the
// same objects.
beforeEach(() => {
  edgeOne.account.sites.length = 0;
  edgeOne.calls.length = 0;
  edgeOne.faults.clear();
  logError.mockClear();
});
afterAll(() => edgeOne.stop());

// Several cases hold two faults to fix the order of the checks: the credential before the page,
// the zone before the purge type, the time range before the metric. A null page is refused
// although a missing one has a default. An end at the same moment as the start is refused too,
// though its text differs by time zone.
test.each<[RequestName, object, string]>([
  ['edgeoneZoneList', { credentialId: null, page: 0 }, '缺少参数 credentialId'],
  ['edgeoneZoneList', { page: '2' }, '参数 page 必须是正整数'],
  ['edgeoneZoneList', { page: null }, '参数 page 必须是正整数'],
  ['edgeoneAccelerationDomains', { zoneId: 7 }, '缺少参数 zoneId'],
  ['edgeoneCreatePurgeTask', { zoneId: ' ', type: '' }, '缺少参数 zoneId'],
  ['edgeonePurgeTasks', { zoneId: 'z'.padEnd(65) }, 'zoneId 长度不能超过 64 个字符'],
  ['edgeoneBillingData', { zoneIds: '*', startTime: '' }, '参数 zoneIds 必须是数组'],
  ['edgeoneBillingData', { startTime: '' }, '缺少参数 startTime'],
  ['edgeoneBillingData', { startTime: 'abc', endTime: '' }, '缺少参数 endTime'],
  ['edgeoneOriginPullData', { endTime: 'abc' }, '参数 endTime 必须是有效的时间格式'],
  [
    'edgeoneTopAnalysisData',
    { endTime: '2024-03-04T16:00:00Z', metric: '' },
    '参数 startTime 必须早于 endTime',
  ],
  ['edgeoneTopAnalysisData', { metric: '' }, '缺少参数 metric'],
  ['edgeoneTopAnalysisData', { metric: 1 }, '参数 metric 必须是字符串'],
  ['edgeoneCreatePurgeTask', { type: undefined }, '缺少参数 type'],
  [
    'edgeoneCreatePurgeTask',
    { type: 'purge_foo' },
    '参数 type 必须是以下之一: purge_url, purge_prefix, purge_host, purge_all, purge_cache_tag',
  ],
  ['edgeoneCreatePurgeTask', { type: 'purge_url', targets: [] }, '缺少参数 targets'],
])('%s refuses wrong arguments without a request or a log entry (%#)', async (channel, wrong, message) => {
  await expect(request(channel, { ...ARGS, ...wrong })).rejects.toThrow(message);
  // Arguments that fail a check must neither reach the service nor be logged, unlike the failures
  // in the next test.
  expect([edgeOne.calls, logError.mock.calls]).toEqual([[], []]);
});

test.each<[RequestName, string]>([
  ['edgeoneZoneList', '获取EdgeOne站点列表'],
  ['edgeoneZoneSimpleList', '获取EdgeOne站点精简列表'],
  ['edgeoneAccelerationDomains', '获取EdgeOne加速域名列表'],
  ['edgeoneBillingData', '获取EdgeOne计费数据'],
  ['edgeoneOriginPullData', '获取EdgeOne回源数据'],
  ['edgeoneTopAnalysisData', '获取EdgeOne Top分析数据'],
  ['edgeoneCreatePurgeTask', '提交EdgeOne缓存清理任务'],
  ['edgeonePurgeTasks', '获取EdgeOne缓存清理记录'],
])('%s logs a refusal and a disabled credential as %s', async (channel, title) => {
  // The refusal concerns the first request alone. The second fails on its disabled credential
  // before anything is sent.
  edgeOne.faults.set('/', { refuse: '没有权限。' });
  await expect(request(channel, ARGS)).rejects.toThrow('没有权限。');
  await expect(request(channel, { ...ARGS, credentialId: 2 })).rejects.toThrow('该凭证已被禁用');
  expect(logError.mock.calls).toEqual([
    [title, '没有权限。'],
    [title, '该凭证已被禁用'],
  ]);
  // One call for two requests proves that the disabled credential was stopped on this side.
  expect(edgeOne.calls).toHaveLength(1);
});

test('zones come 20 to a page, or by their name, and all at once as options', async () => {
  // Forty sites fill exactly two pages, so page 2 must report hasMore as false although it is
  // full.
  for (let index = 1; index <= 40; index++) edgeOne.account.add(`site${index}.com`);
  const list = (query: object) => request('edgeoneZoneList', { credentialId: 1, ...query });
  expect(await list({ keyword: '  ' })).toMatchObject({ total: 40, page: 1, pageSize: 20, hasMore: true });
  // A keyword of spaces adds no filter, and page 1 starts at offset 0.
  expect(sent()).toEqual({ Limit: 20, Offset: 0 });
  expect(await list({ page: 2 })).toMatchObject({ hasMore: false, zones: { 0: { zoneName: 'site21.com' } } });
  expect((await list({ keyword: ' site7.com ' })).zones).toMatchObject([{ zoneId: 'zone-site7.com' }]);
  // Brings the account to 101 sites, so a simple list that ended at 100 would fail.
  for (let index = 41; index <= 101; index++) edgeOne.account.add(`site${index}.com`);
  expect(await request('edgeoneZoneSimpleList', ARGS)).toHaveLength(101);
});

// Together with the bare domain there are 201, so index 200 is the last one and is reached only if
// the listing goes on past 200.
test('more than 200 domains are listed, and what EdgeOne leaves out is absent or empty', async () => {
  const site = edgeOne.account.add(
    'example.com',
    Array.from({ length: 200 }, (_, index) => `host${index}`),
  );
  site.domains.push({ DomainName: 'bare.example.com' });
  const { domains } = await request('edgeoneAccelerationDomains', ARGS);
  // toStrictEqual, unlike toEqual, also fails on keys that are present but undefined, so fields
  // not named here have to be absent.
  expect(domains[200]).toStrictEqual({
    domainName: 'bare.example.com',
    originType: '',
    origin: '',
    originProtocol: '',
    identificationStatus: '',
  });
});

test('a purge names each refused target, and the records cover the last day', async () => {
  edgeOne.account.add('example.com');
  // Only the second target belongs to example.com. The other two must come back as separate
  // entries, and the accepted one is the target found in the records below.
  const targets = ['https://a.org/', 'https://www.example.com/', 'b'];
  const { failedList } = await request('edgeoneCreatePurgeTask', { ...ARGS, type: 'purge_url', targets });
  expect(failedList).toEqual(
    ['https://a.org/', 'b'].map((target) => ({ target, reason: '域名不属于该站点' })),
  );

  // A refusal with an empty target list still has to give one entry, or the purge would look
  // successful.
  edgeOne.replyOnce('CreatePurgeTask', { FailedList: [{ Reason: '配额不足', Targets: [] }] });
  const whole = await request('edgeoneCreatePurgeTask', { ...ARGS, targets: [], method: '' });
  // The empty target list and the empty method were dropped, not sent as empty values.
  expect(sent()).toEqual({ ZoneId: ARGS.zoneId, Type: 'purge_all' });
  expect(whole).toEqual({ jobId: '', failedList: [{ target: '', reason: '配额不足' }] });

  const before = Date.now();
  // The total is 1 although two purges were submitted, since the second got the prepared reply and
  // left no record.
  expect(await request('edgeonePurgeTasks', ARGS)).toMatchObject({
    total: 1,
    tasks: [{ target: targets[1] }],
  });
  const [start, end] = [sent().StartTime, sent().EndTime].map((time) => Date.parse(String(time)));
  // The clock was read before the request, so the end of the window cannot lie earlier.
  expect(end).toBeGreaterThanOrEqual(before);
  expect(end! - start!).toBe(86_400_000);
});

// Origin pull data is accepted under either of two field names, hence its two rows.
test.each([
  ['edgeoneBillingData', 'DescribeTimingL7AnalysisData', 'Data', L7_METRICS],
  ['edgeoneOriginPullData', 'DescribeTimingL7OriginPullData', 'TimingDataRecords', ORIGIN_PULL_METRICS],
  ['edgeoneOriginPullData', 'DescribeTimingL7OriginPullData', 'Data', ORIGIN_PULL_METRICS],
] as const)('%s adds up the records of %s in %s', async (channel, action, field, metrics) => {
  // Just the first metric gets data; the remaining ones must still appear, with a sum of 0 and no
  // points.
  const [MetricName] = metrics;
  const at = (Timestamp: number, Value: unknown) => ({ Timestamp, Value });
  // Values arrive as numbers or as text, and in either of two lists. The sums 100 and "12.5" add
  // up to 112.5, "n/a" counts as 0, and the metric "other", which was not asked for, is left out.
  edgeOne.replyOnce(action, {
    [field]: [
      {
        TypeValue: [
          { MetricName, Sum: 100, Detail: [at(30, 1), at(20, 2)] },
          { MetricName: 'other', Sum: 9 },
        ],
      },
      {
        TypeValue: null,
        FloatTypeValue: [{ MetricName, Sum: '12.5', Detail: [at(20, '0.5'), at(10, 'n/a')] }],
      },
    ],
  });
  const { summary, series } = await request(channel, ARGS);
  // Without zoneIds the query covers all zones through "*", and the times are sent as they were
  // given.
  expect(sent()).toEqual({
    ZoneIds: ['*'],
    StartTime: SPAN.startTime,
    EndTime: SPAN.endTime,
    MetricNames: metrics,
  });
  // Comparing entries instead of objects also checks that the metrics keep their order.
  expect(Object.entries(summary)).toEqual(
    metrics.map((metric) => [metric, metric === MetricName ? 112.5 : 0]),
  );
  // Points are sorted by time across both records. The two at 20 are not merged and stay in the
  // order of their records, 2 before 0.5.
  const points = [
    [10, 0],
    [20, 2],
    [20, 0.5],
    [30, 1],
  ].map(([time, value]) => ({ time, value }));
  expect(Object.values(series)).toEqual(metrics.map((metric) => (metric === MetricName ? points : [])));
});

test('the top list holds the entries of every record', async () => {
  edgeOne.account.add('a.com', ['www', 'img']);
  edgeOne.account.add('b.com');
  // The entries of both sites have to end up in one flat list.
  expect(await request('edgeoneTopAnalysisData', ARGS)).toEqual([
    { name: 'www.a.com', value: 2 },
    { name: 'img.a.com', value: 1 },
    { name: 'www.b.com', value: 1 },
  ]);
});
