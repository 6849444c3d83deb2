import { globalAgent } from 'node:https';
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { RequestName } from '@bridge/channels';
import { aliyunRecordId } from '../../test/peers/dns/aliyun';
import { DNS_CREDENTIALS, startDnsProviders, type DnsProviders } from '../../test/peers/dns/providers';
import { request } from '../../test/request';
import { database } from '../core/database';
import { logger } from '../core/logger';
import { settings } from '../core/settings';
import { create } from '../credential/store';
import * as aliyun from './aliyun';
import * as dnspod from './dnspod';
import { registerDnsIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

const domain = 'example.com';
/** Valid arguments for every request of a family. */
const dnspodArgs = { credentialId: 1, domain, recordId: 1, recordType: 'A', line: '默认', value: '10.0.0.1' };
const aliyunArgs = { credentialId: 2, domain, recordId: 1, recordType: 'A', value: '10.0.0.1' };
const rainyunArgs = { credentialId: 3, domainId: 1, recordId: 1, type: 'A', value: '10.0.0.1' };
/**
 * The keys double as prefixes of the request names, which is how a test finds the arguments that
 * suit a request.
 */
const ARGS = { dnspod: dnspodArgs, aliyunDns: aliyunArgs, rainyunDns: rainyunArgs };

/**
 * Silenced as well as watched, so expected failures do not clutter the output.
 */
const logError = vi.spyOn(logger, 'error').mockImplementation(() => {});
let providers: DnsProviders;
/**
 * The parameters of the latest call. It throws if nothing was sent.
 */
const sent = () => providers.calls.at(-1)!.parameters;

beforeAll(async () => {
  // The database has to be open before credentials can be stored. `ARGS` refers to them by the ids
  // 1, 2 and 3, so the order of creation matters.
  await database.init();
  for (const { name, type, config } of Object.values(DNS_CREDENTIALS))
    create({ name, type, config: JSON.stringify(config), enabled: 1 });
  providers = await startDnsProviders();
  Object.assign(settings, providers.settings);
  globalAgent.options.ca = providers.caCert;
  registerDnsIpc();
});
beforeEach(() => {
  providers.zone.records.length = 0;
  providers.calls.length = 0;
  providers.faults.clear();
  logError.mockClear();
});
afterAll(() => providers.stop());

// Each row spoils otherwise valid arguments. Rows with two wrong fields pin the order of the
// checks: credential before domain, domain before type, record id before type. The index in the
// title tells apart rows that name the same request.
test.each<[RequestName, object, string]>([
  ['dnspodDomainSimpleList', { credentialId: null }, '缺少参数 credentialId'],
  ['dnspodRecordList', { credentialId: 1.5, domain: '' }, 'credentialId 必须是正整数'],
  ['dnspodRecordList', { domain: '' }, '缺少参数 domain'],
  ['dnspodRecordList', { domain: 7 }, 'domain 必须是字符串'],
  ['dnspodRecordList', { domain: 'a'.repeat(254) }, 'domain 长度不能超过253个字符'],
  ['dnspodRecordList', { domain: 'example.com.' }, 'domain 格式不合法'],
  ['dnspodRecordList', { domain: 'example-.com' }, 'domain 格式不合法'],
  ['dnspodRecordList', { domain: 'example.com/admin' }, 'domain 格式不合法'],
  ['aliyunDnsRecordList', { domain: 'example.com#top' }, 'domain 格式不合法'],
  ['dnspodCreateRecord', { domain: 'localhost', recordType: 'NS' }, 'domain 格式不合法'],
  ['dnspodRecordList', { page: 0 }, 'page 必须是正整数'],
  ['aliyunDnsRecordList', { keyword: 'k'.repeat(65) }, 'keyword 长度不能超过64个字符'],
  ['dnspodCreateRecord', { recordType: undefined }, '缺少参数 type'],
  ['dnspodCreateRecord', { recordType: 'MX' }, 'type 必须是 A, AAAA, CNAME, TXT 之一'],
  ['rainyunDnsCreateRecord', { type: 'mx' }, 'type 必须是 A, CNAME, MX, TXT, AAAA 之一'],
  ['aliyunDnsCreateRecord', { subDomain: 'a..b' }, 'subDomain 不能包含路径遍历字符'],
  ['rainyunDnsModifyRecord', { host: 'a&b' }, `host 不能包含特殊字符 < > " ' &`],
  ['rainyunDnsCreateRecord', { host: 'h'.repeat(254) }, 'host 长度不能超过253个字符'],
  ['dnspodModifyRecord', { value: 'v'.repeat(1001) }, 'value 长度不能超过1000个字符'],
  ['dnspodModifyRecord', { recordId: null, recordType: 'NS' }, '缺少参数 recordId'],
  ['dnspodDeleteRecord', { recordId: '1' }, 'recordId 必须是正整数'],
  ['aliyunDnsDeleteRecord', { recordId: '1e3' }, 'recordId 必须是正整数'],
  ['aliyunDnsDeleteRecord', { recordId: 2 ** 61 }, 'recordId 必须是正整数'],
  ['rainyunDnsRecordList', { domainId: '1' }, 'domainId 必须是正整数'],
])('%s refuses wrong arguments without a request or a log entry (%#)', async (name, wrong, message) => {
  const valid = Object.entries(ARGS).find(([family]) => name.startsWith(family))![1];
  // An Error makes `toThrow` compare the whole message, where a string would accept a part of it.
  await expect(request(name, { ...valid, ...wrong })).rejects.toThrow(new Error(message));
  expect(providers.calls).toEqual([]);
  expect(logError).not.toHaveBeenCalled();
});

// The titles show where the label goes; DNSPod's is empty, so its title names no provider.
test.each([
  ['dnspod', 'tencent', '创建解析记录', 1],
  ['aliyunDns', 'aliyun', '创建阿里云解析记录', 'd-1'],
  ['rainyunDns', 'rainyun', '创建雨云解析记录', 1],
] as const)(
  "%s lists domains, and logs a refusal in the provider's words",
  async (prefix, name, title, id) => {
    // The credential id is sent as text here, which must be accepted just like a number.
    const args = { ...ARGS[prefix], credentialId: String(ARGS[prefix].credentialId) };
    expect(await request(`${prefix}DomainSimpleList`, args)).toContainEqual({ domainId: id, name: domain });

    providers.faults.set(`/${name}/create`, { refuse: '套餐不支持' });
    // The anchors rule out a prefix or suffix around the provider's words.
    await expect(request(`${prefix}CreateRecord`, args)).rejects.toThrow(/^套餐不支持$/);
    expect(logError.mock.calls).toEqual([[title, '套餐不支持']]);
  },
);

// The counts force reading past the first page: at 100 domains a page, Rainyun needs three
// requests for 201, the last bringing a single domain.
test.each([
  ['dnspod', 3001],
  ['aliyunDns', 201],
  ['rainyunDns', 201],
] as const)('%s lists an account without domains, and one with %i', async (prefix, count) => {
  const { domains } = providers.zone;
  const own = domains.splice(0);
  onTestFinished(() => void domains.splice(0, Infinity, ...own));
  expect(await request(`${prefix}DomainSimpleList`, ARGS[prefix])).toEqual([]);
  domains.push(...Array.from({ length: count }, (_, index) => `site${index}.com`));
  const listed = await request(`${prefix}DomainSimpleList`, ARGS[prefix]);
  // Compares order as well as content, so a page that is skipped, repeated or swapped shows up.
  expect(listed.map(({ name }) => name)).toEqual(domains);
});

// One NS and 100 TXT records make 101. DNSPod and Aliyun leave the NS record out of the rows but
// keep it in the total, so their first page shows 99.
test.each([
  ['dnspod', 99],
  ['aliyunDns', 99],
  ['rainyunDns', 100],
] as const)('%s pages by the hundred and counts NS records, shown or not', async (prefix, shown) => {
  providers.zone.add({ host: '@', type: 'NS', value: 'ns1.example.net' });
  for (let index = 0; index < 100; index++)
    providers.zone.add({ host: `h${index}`, type: 'TXT', value: 'v' });

  const first = await request(`${prefix}RecordList`, ARGS[prefix]);
  expect(first).toMatchObject({ total: 101, page: 1, pageSize: 100, hasMore: true });
  expect(first.records).toHaveLength(shown);
  const second = await request(`${prefix}RecordList`, { ...ARGS[prefix], page: '2' });
  // The single record left over is a TXT one, so hiding the NS record must not pull a later record
  // forward onto page 1.
  expect(second).toMatchObject({ page: 2, hasMore: false, records: [{ type: 'TXT' }] });
  // A page past the end is an empty list, not an error.
  const third = await request(`${prefix}RecordList`, { ...ARGS[prefix], page: 3 });
  expect(third.records).toEqual([]);
});

test('DNSPod and Aliyun narrow their lists; Rainyun ignores a keyword', async () => {
  providers.zone.add({ host: 'www', type: 'A', value: '10.0.0.1' });
  providers.zone.add({ host: 'www', type: 'TXT', value: 'wanted' });
  providers.zone.add({ host: 'www2', type: 'TXT', value: 'other' });
  const count = async (prefix: keyof typeof ARGS, keyword: string) =>
    (await request(`${prefix}RecordList`, { ...ARGS[prefix], keyword })).records.length;
  // The blanks around the keyword have to be trimmed for this to match.
  expect(await count('dnspod', ' www2 ')).toBe(1);
  expect(await count('dnspod', 'nothing')).toBe(0);
  expect(await count('aliyunDns', 'www2')).toBe(1);
  // A keyword of 65 characters is too long for the others, yet here it is neither checked nor
  // applied, and all three records come back.
  expect(await count('rainyunDns', 'k'.repeat(65))).toBe(3);

  // Called on the clients directly, since the page's request passes on no host or type filter. Two
  // records are named 'www' and two are TXT, so both filters must work to leave one.
  const atDnspod = await dnspod.getRecordList(1, domain, { subdomain: 'www', recordType: 'TXT' });
  expect(atDnspod.records).toMatchObject([{ name: 'www', value: 'wanted' }]);
  const atAliyun = await aliyun.getRecordList(2, domain, { keyword: 'www', recordType: 'A' });
  expect(atAliyun.records).toMatchObject([{ name: 'www', value: '10.0.0.1' }]);
});

/**
 * The same domain in Unicode and in the ASCII form used by DNS itself.
 */
const CHINESE = { name: '中文域名.中国', ascii: 'xn--fiq06l2rdsvs.xn--fiqs8s' };

function addChineseDomain(): void {
  const { zone } = providers;
  zone.domains.push(CHINESE.ascii);
  // `pop` is right only while this domain is the last one, so a test must not add others after it.
  onTestFinished(() => void zone.domains.pop());
}

test.each(['dnspod', 'aliyunDns'] as const)(
  '%s finds a Chinese domain by the name that it lists',
  async (prefix) => {
    addChineseDomain();
    // The domain was pushed last, hence the last entry. The zone stores the ASCII form, but the
    // list has to give the Chinese one.
    const { name } = (await request(`${prefix}DomainSimpleList`, ARGS[prefix])).at(-1)!;
    expect(name).toBe(CHINESE.name);

    // Forgets the call for the list, so that the count below covers the four requests that follow.
    providers.calls.length = 0;
    const { recordId } = await request(`${prefix}CreateRecord`, { ...ARGS[prefix], domain: name });
    const args = { ...ARGS[prefix], domain: name, recordId };
    await request(`${prefix}ModifyRecord`, { ...args, value: '10.0.0.2' });
    const { records } = await request(`${prefix}RecordList`, args);
    expect(records).toMatchObject([{ value: '10.0.0.2' }]);
    await request(`${prefix}DeleteRecord`, args);
    // One call each for create, modify, list and delete: no extra lookup and no second attempt is
    // needed.
    expect(providers.calls).toHaveLength(4);
    expect(providers.zone.records).toEqual([]);
  },
);

test('DNSPod is asked for the ASCII form of a Chinese domain where it knows no other, and only then', async () => {
  addChineseDomain();
  // Takes the calls out as it reads them, so each use reports those made since the one before.
  const asked = () =>
    providers.calls.splice(0).map(({ parameters }) => (parameters as { Domain: string }).Domain);
  const args = { ...dnspodArgs, domain: CHINESE.name };
  // A refusal for some other reason must not lead to a second attempt with the ASCII form.
  providers.faults.set('/tencent/create', { refuse: '套餐不支持' });
  await expect(request('dnspodCreateRecord', args)).rejects.toThrow('套餐不支持');
  expect(asked()).toEqual([CHINESE.name]);
  providers.faults.clear();

  const known = vi.spyOn(providers.zone, 'listedAs').mockImplementation((name) => name);
  onTestFinished(() => known.mockRestore());
  await request('dnspodCreateRecord', args);
  expect(asked()).toEqual([CHINESE.name, CHINESE.ascii]);
  expect(providers.zone.records).toMatchObject([{ domain: CHINESE.ascii }]);
  // This name is the same in both forms, so a repeat would be pointless and one call is expected.
  await expect(request('dnspodCreateRecord', { ...args, domain: 'unknown.com' })).rejects.toThrow(
    '域名不存在',
  );
  expect(asked()).toEqual(['unknown.com']);
});

describe('what a change sends', () => {
  test('DNSPod: an empty remark only to delete one, and no weight where there is none', async () => {
    const fields = { Domain: domain, RecordType: 'A', RecordLine: '默认', Value: '10.0.0.1' };
    // On creation the empty remark is left out, and so is a host that is a number instead of text.
    const { recordId } = await request('dnspodCreateRecord', { ...dnspodArgs, subDomain: 5, remark: '' });
    expect(sent()).toEqual(fields);

    // On a change the empty remark is sent, as it is what clears the old one; the host is trimmed
    // and a null weight is dropped.
    const change = { recordId, subDomain: ' www ', ttl: 60, remark: '', status: 'DISABLE', weight: null };
    await request('dnspodModifyRecord', { ...dnspodArgs, ...change });
    expect(sent()).toEqual({
      ...fields,
      RecordId: recordId,
      SubDomain: 'www',
      TTL: 60,
      Remark: '',
      Status: 'DISABLE',
    });
  });

  test('Aliyun: defaults, no absent parameter, and every digit of the id', async () => {
    // A blank host becomes '@' and a missing line 'default', while a null ttl is left out
    // altogether.
    await request('aliyunDnsCreateRecord', { ...aliyunArgs, subDomain: ' ', ttl: null });
    expect(sent()).toEqual({ DomainName: domain, Type: 'A', Line: 'default', Value: '10.0.0.1', RR: '@' });

    // An update time of 0 stands for a record without one and has to be listed as an empty text.
    const mail = providers.zone.add({ host: '@', type: 'MX', value: 'mx.example.com', updatedAt: 0 });
    const [first, second] = (await request('aliyunDnsRecordList', aliyunArgs)).records;
    expect(second).toMatchObject({ recordId: aliyunRecordId(mail), lineId: 'default', updatedOn: '' });
    // The id goes back exactly as it was listed. Turned into a number, a long id could be rounded
    // and miss its record.
    const change = { recordId: second!.recordId, recordType: 'MX', value: 'mail.example.com', mx: 5 };
    await request('aliyunDnsModifyRecord', { ...aliyunArgs, ...change });
    await request('aliyunDnsDeleteRecord', { ...aliyunArgs, recordId: first!.recordId });
    // One record remains, with its new value, so the change and the deletion each hit the right
    // id.
    expect(providers.zone.records).toMatchObject([{ id: mail.id, value: 'mail.example.com', priority: 5 }]);
  });

  test('Rainyun: defaults, and a level of 0 but no empty one', async () => {
    const fields = { domainId: 1, host: '@', line: 'DEFAULT', ttl: 300, type: 'A', value: '10.0.0.1' };
    // A ttl of 0 falls back to 300, and an empty level is not sent.
    const reply = await request('rainyunDnsCreateRecord', { ...rainyunArgs, host: ' ', ttl: 0, level: '' });
    expect(sent()).toEqual(fields);

    const recordId = reply!.data!.record_id;
    // The level 0 is falsy but meant, so it must be sent, and the ttl '600' must arrive as a
    // number.
    await request('rainyunDnsModifyRecord', { ...rainyunArgs, recordId, ttl: '600', level: 0 });
    expect(sent()).toEqual({ ...fields, ttl: 600, level: 0, record_id: recordId });
  });
});
