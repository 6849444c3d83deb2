/*
 * Lists the domains of an Aliyun account and lists, adds, changes and deletes their DNS records.
 * Functions that reach Aliyun build a client from the credential's id on each call, and no state
 * is kept in between. `recordFields` translates the app's names into Aliyun's for writing, and
 * `toRow` does the reverse for reading.
 */
import { domainToUnicode } from 'node:url';
import type {
  AliyunDnsRecord,
  AliyunDnsRecordChange,
  AliyunDnsRecordData,
  DnsDomainOption,
  DnsRecordOptions,
  DnsRecordPage,
} from '@bridge/dns';
import { createAliyunClient } from '../cloud/aliyun';
import { CloudRefusal } from '../cloud/call';
import { readAllPages } from '../cloud/pages';
import { withoutAbsent } from '../cloud/rows';
import { settings } from '../core/settings';
import { PAGE_SIZE, pageNumber, recordPage, ttlOptionsOf, type RecordQuery } from './records';

const DEFAULT_LINE = 'default';
const RECORD_TYPES = ['A', 'AAAA', 'CNAME', 'TXT', 'MX'];
const RECORD_LINES = [{ name: '默认', value: DEFAULT_LINE }];
/**
 * In seconds, from ten minutes (600) to one day (86400).
 */
const TTL_OPTIONS = ttlOptionsOf(600, 1800, 3600, 43200, 86400);

interface ListedRecord {
  RecordId: string;
  RR: string;
  Type: string;
  Value: string;
  Line?: string;
  TTL?: number;
  Priority?: number;
  Weight?: number;
  Status?: string;
  Remark?: string;
  Locked?: boolean;
  UpdateTimestamp?: number;
  CreateTimestamp?: number;
}

interface DomainsReply {
  TotalCount?: number;
  Domains?: { Domain?: { DomainId: string; DomainName: string }[] };
}

interface RecordsReply {
  TotalCount?: number;
  PageSize?: number;
  DomainRecords?: { Record?: ListedRecord[] };
}

export const getRecordOptions = (): DnsRecordOptions => ({
  types: RECORD_TYPES,
  lines: RECORD_LINES,
  ttlOptions: TTL_OPTIONS,
});

export const createClient = (credentialId: number) =>
  createAliyunClient(credentialId, settings.aliyunDnsApi, '2015-01-09');

export async function getDomainSimpleList(credentialId: number): Promise<DnsDomainOption[]> {
  const client = await createClient(credentialId);
  // Aliyun pages by number. A reply without `Domains` hands undefined entries to `readAllPages`.
  const domains = await readAllPages(async (page) => {
    const paging = { PageNumber: page, PageSize: PAGE_SIZE };
    const reply = await client.request<DomainsReply>('DescribeDomains', paging);
    return { entries: reply.Domains?.Domain, total: reply.TotalCount };
  });
  return domains.map(({ DomainId, DomainName }) => ({ domainId: DomainId, name: DomainName }));
}

/** Aliyun takes a domain by the name that it lists. */
const listedName = domainToUnicode;

/**
 * `lineId` repeats `Line`, as Aliyun's record has a single field for both. `updatedOn` is worked
 * out from the timestamp in milliseconds: 1700000000000 becomes 2023-11-14T22:13:20.000Z, and a
 * missing one or 0 becomes an empty text.
 */
const toRow = (record: ListedRecord): AliyunDnsRecord =>
  withoutAbsent({
    recordId: record.RecordId,
    name: record.RR,
    type: record.Type,
    line: record.Line,
    lineId: record.Line,
    value: record.Value,
    ttl: record.TTL,
    mx: record.Priority,
    weight: record.Weight,
    status: record.Status,
    remark: record.Remark,
    locked: record.Locked,
    updateTimestamp: record.UpdateTimestamp,
    createTimestamp: record.CreateTimestamp,
    updatedOn: record.UpdateTimestamp ? new Date(record.UpdateTimestamp).toISOString() : '',
  });

export async function getRecordList(
  credentialId: number,
  domain: string,
  options: RecordQuery = {},
): Promise<DnsRecordPage<AliyunDnsRecord>> {
  const client = await createClient(credentialId);
  const page = pageNumber(options.page);
  // An empty keyword or type becomes undefined, so that it does not act as a filter.
  const reply = await client.request<RecordsReply>('DescribeDomainRecords', {
    DomainName: listedName(domain),
    PageNumber: page,
    PageSize: PAGE_SIZE,
    RRKeyWord: options.keyword || undefined,
    Type: options.recordType || undefined,
  });
  // NS records are dropped after Aliyun has cut the page, so a page can be short: 20 records with
  // 2 of type NS leave 18 rows. The total passed on below is still Aliyun's own count.
  const records = (reply.DomainRecords?.Record ?? []).filter(({ Type }) => Type !== 'NS').map(toRow);
  // The page size that Aliyun reports comes after the spread and so wins over one set by
  // `recordPage`.
  return { ...recordPage(page, reply.TotalCount ?? 0, records), pageSize: reply.PageSize ?? PAGE_SIZE };
}

/**
 * An empty host record counts like a missing one and becomes `@`, the domain itself; an empty line
 * likewise becomes the default line.
 */
const recordFields = (data: AliyunDnsRecordData) => ({
  Type: data.recordType,
  Line: data.line || DEFAULT_LINE,
  Value: data.value,
  RR: data.subDomain || '@',
  TTL: data.ttl,
  Priority: data.mx,
});

export async function createRecord(credentialId: number, domain: string, data: AliyunDnsRecordData) {
  const client = await createClient(credentialId);
  const reply = await client.request<{ RecordId?: string }>('AddDomainRecord', {
    DomainName: listedName(domain),
    ...recordFields(data),
  });
  return { recordId: reply.RecordId };
}

const isDuplicate = (error: unknown) =>
  error instanceof CloudRefusal && error.code === 'DomainRecordDuplicate';

/** Aliyun finds a record by its id alone; the domain is there for the likeness with DNSPod. */
export async function modifyRecord(
  credentialId: number,
  _domain: string,
  { recordId, unchanged, ...data }: AliyunDnsRecordChange & { recordId: number | string },
) {
  const client = await createClient(credentialId);
  // An id can arrive as text because it has more digits than a number holds. `String` keeps them
  // all, where `Number` would round and name another record.
  const RecordId = String(recordId);
  try {
    // `unchanged` was taken out of `data` above; it is a hint for the error handling below and is
    // not sent.
    const fields = { RecordId, ...recordFields(data) };
    const reply = await client.request<{ RecordId?: string }>('UpdateDomainRecord', fields);
    return { recordId: reply.RecordId };
  } catch (error) {
    if (!isDuplicate(error)) throw error;
    // Aliyun also refuses a record that stays as it is.
    if (unchanged) return { recordId: RecordId };
    // The caller did not mark the record as unchanged, so the duplicate is taken to be a different
    // record. The refusal is kept as the cause.
    throw new Error('已有另一条相同的解析记录', { cause: error });
  }
}

/**
 * The domain goes unused here too, as in `modifyRecord`.
 */
export async function deleteRecord(credentialId: number, _domain: string, recordId: number | string) {
  const client = await createClient(credentialId);
  await client.request('DeleteDomainRecord', { RecordId: String(recordId) });
}
