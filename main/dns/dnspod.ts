/*
 * Lists the domains of a DNSPod account and lists, adds, changes and deletes their records through
 * Tencent's SDK. Calls that concern one domain go through `byListedName`, which may send a request
 * a second time under the domain's other spelling. Each call builds its own client from the
 * credential's id, and nothing is remembered between calls, not even which spelling worked.
 */
import { domainToUnicode } from 'node:url';
import type {
  DescribeDomainListResponse,
  RecordListItem,
} from 'tencentcloud-sdk-nodejs-dnspod/tencentcloud/services/dnspod/v20210323/dnspod_models';
import type {
  DnsDomainOption,
  DnspodRecord,
  DnspodRecordChange,
  DnspodRecordData,
  DnsRecordOptions,
  DnsRecordPage,
} from '@bridge/dns';
import { CloudRefusal } from '../cloud/call';
import { readAllPages } from '../cloud/pages';
import { withoutAbsent } from '../cloud/rows';
import { createTencentClient } from '../cloud/tencent';
import { settings } from '../core/settings';
import { PAGE_SIZE, pageNumber, recordPage, ttlOptionsOf, type RecordQuery } from './records';

const RECORD_TYPES = ['A', 'AAAA', 'CNAME', 'TXT'];
const RECORD_LINES = ['默认', '电信', '联通', '移动', '境外'].map((name) => ({ name, value: name }));
/**
 * In seconds, from one minute (60) to one day (86400).
 */
const TTL_OPTIONS = ttlOptionsOf(60, 600, 3600, 86400);
const DOMAIN_LIMIT = 3000;

export const getRecordOptions = (): DnsRecordOptions => ({
  types: RECORD_TYPES,
  lines: RECORD_LINES,
  ttlOptions: TTL_OPTIONS,
});

export const createClient = (credentialId: number) =>
  createTencentClient(credentialId, settings.dnspodApi, async () => {
    // Loads the SDK only when this callback runs. The imports from it at the top are types, which
    // leave nothing to load at run time.
    const { dnspod } = await import('tencentcloud-sdk-nodejs-dnspod');
    return dnspod.v20210323.Client;
  });

/** DNSPod refuses to list the domains of an account that has none. */
function emptyReply(error: unknown): DescribeDomainListResponse {
  // Only this one code means an empty account; any other error is thrown on, so that a failed
  // request does not pass for an empty list.
  if (error instanceof CloudRefusal && error.code === 'ResourceNotFound.NoDataOfDomain') return {};
  throw error;
}

export async function getDomainSimpleList(credentialId: number): Promise<DnsDomainOption[]> {
  const client = await createClient(credentialId);
  // DNSPod pages by offset, so the page number is ignored. After `emptyReply`, both the entries
  // and the total are undefined.
  const domains = await readAllPages(async (_page, offset) => {
    const query = { Limit: DOMAIN_LIMIT, Offset: offset };
    const { DomainList, DomainCountInfo } = await client.DescribeDomainList(query).catch(emptyReply);
    return { entries: DomainList, total: DomainCountInfo?.DomainTotal };
  });
  return domains.map(({ DomainId, Name }) => ({ domainId: DomainId!, name: Name! }));
}

/**
 * Fits codes that end in `.DomainInvalid`, `.DomainNotExist` or `.DomainNotExists`.
 * `ResourceNotFound.NoDataOfDomain` does not match, as the dot must stand right before `Domain`.
 */
const isUnknownDomain = (error: unknown) =>
  error instanceof CloudRefusal && /\.Domain(Invalid|NotExists?)$/.test(String(error.code));

/** Names a domain as DNSPod lists it, and in its ASCII form only where DNSPod does not know that name. */
async function byListedName<Reply>(domain: string, send: (name: string) => Promise<Reply>): Promise<Reply> {
  // Turns a label such as `xn--fiqs8s` into 中国; a plain ASCII name stays the same.
  const listed = domainToUnicode(domain);
  try {
    // The `await` matters: with a bare return, a rejection would bypass the `catch` and the second
    // spelling would not be tried.
    return await send(listed);
  } catch (error) {
    // If both spellings are equal, a second try would only repeat the first. Other errors are not
    // retried either, so a change refused for its value is sent once.
    if (listed === domain || !isUnknownDomain(error)) throw error;
    return send(domain);
  }
}

/**
 * The added type gives access to `GroupId`, which is read here beside the SDK's own fields.
 */
const toRow = (record: RecordListItem & { GroupId?: number }): DnspodRecord =>
  withoutAbsent({
    recordId: record.RecordId!,
    name: record.Name!,
    type: record.Type!,
    line: record.Line,
    lineId: record.LineId,
    value: record.Value!,
    ttl: record.TTL,
    mx: record.MX,
    weight: record.Weight,
    status: record.Status,
    remark: record.Remark,
    updatedOn: record.UpdatedOn,
    groupId: record.GroupId,
  });

export async function getRecordList(
  credentialId: number,
  domain: string,
  options: RecordQuery & { subdomain?: string } = {},
): Promise<DnsRecordPage<DnspodRecord>> {
  const client = await createClient(credentialId);
  const page = pageNumber(options.page);
  // Page 1 starts at offset 0 and page 3 after two full pages. `ErrorOnEmpty` asks for a normal
  // reply when no record matches, and empty filters are left out.
  const query = {
    Limit: PAGE_SIZE,
    Offset: (page - 1) * PAGE_SIZE,
    Subdomain: options.subdomain || undefined,
    RecordType: options.recordType || undefined,
    Keyword: options.keyword || undefined,
    ErrorOnEmpty: 'no',
  };
  const { RecordCountInfo, RecordList } = await byListedName(domain, (Domain) =>
    client.DescribeRecordList({ Domain, ...query }),
  );
  // As the NS records go only after paging, a page may hold fewer rows than were asked for, while
  // the total remains DNSPod's count.
  const records = (RecordList ?? []).filter(({ Type }) => Type !== 'NS').map(toRow);
  return recordPage(page, RecordCountInfo?.TotalCount ?? 0, records);
}

/** The client leaves out what is undefined or null. */
const recordFields = (data: DnspodRecordData) => ({
  RecordType: data.recordType,
  RecordLine: data.line,
  Value: data.value,
  SubDomain: data.subDomain,
  TTL: data.ttl,
});

export async function createRecord(credentialId: number, domain: string, data: DnspodRecordData) {
  const client = await createClient(credentialId);
  // An empty remark is left out for a new record, which has none to clear.
  const fields = { ...recordFields(data), Remark: data.remark || undefined };
  const reply = await byListedName(domain, (Domain) => client.CreateRecord({ Domain, ...fields }));
  return { recordId: reply.RecordId };
}

export async function modifyRecord(credentialId: number, domain: string, data: DnspodRecordChange) {
  const client = await createClient(credentialId);
  // Unlike in `createRecord`, an empty remark is passed on, so that it can replace an existing
  // one. A weight of 0 is kept, because `??` drops only null. The id becomes a number here, so the
  // text '42' is sent as 42.
  const fields = {
    ...recordFields(data),
    RecordId: Number(data.recordId),
    Remark: data.remark,
    Status: data.status,
    Weight: data.weight ?? undefined,
  };
  const reply = await byListedName(domain, (Domain) => client.ModifyRecord({ Domain, ...fields }));
  return { recordId: reply.RecordId };
}

/**
 * DNSPod is given the domain along with the id, so a deletion too may need the second spelling.
 */
export async function deleteRecord(credentialId: number, domain: string, recordId: number | string) {
  const client = await createClient(credentialId);
  await byListedName(domain, (Domain) => client.DeleteRecord({ Domain, RecordId: Number(recordId) }));
}
