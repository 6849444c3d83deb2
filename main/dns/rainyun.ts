/*
 * Reads and changes the DNS records of a Rainyun account over its HTTP interface. Each function
 * makes a client for the given credential, sends its request and, for lists, turns the reply into
 * the shape shared by the providers. Domains are read through to the last page, records one page
 * at a time. Creating and modifying build their body with the same helper, so both fill in the
 * same defaults, and both return the provider's reply as it came.
 */
import {
  RAINYUN_LINES,
  type DnsDomainOption,
  type DnsRecordOptions,
  type DnsRecordPage,
  type RainyunDnsRecord,
  type RainyunDnsRecordChange,
  type RainyunDnsRecordData,
  type RainyunDnsReply,
} from '@bridge/dns';
import { readAllPages } from '../cloud/pages';
import { createClient } from '../cloud/rainyun';
import { withoutAbsent } from '../cloud/rows';
import { PAGE_SIZE, pageNumber, recordPage, ttlOptionsOf, type RecordQuery } from './records';

const DEFAULT_TTL = 300;
const RECORD_TYPES = ['A', 'CNAME', 'MX', 'TXT', 'AAAA'];
const TTL_OPTIONS = ttlOptionsOf(300, 600, 1800, 3600, 43200, 86400);

type ListedRecord = Omit<RainyunDnsRecord, 'isPaused'>;

/**
 * Any level of the reply may be absent or null, so readers need optional chaining and a fallback.
 */
interface ListReply<Entry> {
  data?: { TotalRecords?: number; Records?: Entry[] | null } | null;
}

export const getRecordOptions = (): DnsRecordOptions => ({
  types: RECORD_TYPES,
  lines: RAINYUN_LINES,
  ttlOptions: TTL_OPTIONS,
});

export async function getDomainSimpleList(credentialId: number): Promise<DnsDomainOption[]> {
  const client = createClient(credentialId);
  // Asks for one page after another with 100 entries each and joins them; the total in each reply
  // is handed on to `readAllPages`.
  const domains = await readAllPages(async (page) => {
    const options = { columnFilters: { 'domains.Domain': '' }, sort: [], page, perPage: PAGE_SIZE };
    const reply = await client.request<ListReply<{ id: number; domain: string }>>('GET', '/product/domain/', {
      query: { options },
    });
    return { entries: reply?.data?.Records, total: reply?.data?.TotalRecords };
  });
  return domains.map(({ id, domain }) => ({ domainId: id, name: domain }));
}

const recordsPath = (domainId: number) => `/product/domain/${encodeURIComponent(domainId)}/dns`;

/**
 * Copies named fields only, so others in the reply go no further. `isPaused` is true just for a
 * literal true, and false when `is_pause` is missing.
 */
const toRow = (record: ListedRecord): RainyunDnsRecord =>
  withoutAbsent({
    record_id: record.record_id,
    host: record.host,
    value: record.value,
    type: record.type,
    ttl: record.ttl,
    line: record.line,
    is_pause: record.is_pause,
    level: record.level,
    rain_product_id: record.rain_product_id,
    rain_product_type: record.rain_product_type,
    isPaused: record.is_pause === true,
  });

export async function getRecordList(
  credentialId: number,
  domainId: number,
  options: Pick<RecordQuery, 'page'> = {},
): Promise<DnsRecordPage<RainyunDnsRecord>> {
  const page = pageNumber(options.page);
  const reply = await createClient(credentialId).request<ListReply<ListedRecord>>(
    'GET',
    `${recordsPath(domainId)}/`,
    { query: { limit: PAGE_SIZE, page_no: page } },
  );
  // A reply without data becomes an empty page with a total of 0, so `hasMore` is false and a
  // reader that loops over pages stops.
  return recordPage(page, reply?.data?.TotalRecords ?? 0, (reply?.data?.Records ?? []).map(toRow));
}

/**
 * Blank or missing input gets a default: host ' ' becomes '@', and a ttl of 0, null or 'abc'
 * becomes 300, while '600' becomes 600. The level is compared as text because 0 is a valid one: 0
 * stays 0, but '' and null become undefined.
 */
const recordBody = ({ host, line, ttl, type, value, level }: RainyunDnsRecordData) => ({
  host: host?.trim() || '@',
  line: line || 'DEFAULT',
  ttl: Number(ttl) > 0 ? Number(ttl) : DEFAULT_TTL,
  type,
  value,
  level: String(level ?? '') === '' ? undefined : Number(level),
});

export async function createRecord(credentialId: number, domainId: number, data: RainyunDnsRecordData) {
  const body = recordBody(data);
  return createClient(credentialId).request<RainyunDnsReply>('POST', recordsPath(domainId), { body });
}

export async function modifyRecord(
  credentialId: number,
  domainId: number,
  recordId: number | string,
  data: RainyunDnsRecordChange,
) {
  const { rain_product_id, rain_product_type } = data;
  // Host, line and ttl are filled in again here, so a change that omits them sends the defaults,
  // not the values the record had.
  const body = { ...recordBody(data), rain_product_id, rain_product_type, record_id: Number(recordId) };
  return createClient(credentialId).request<RainyunDnsReply>('PATCH', recordsPath(domainId), { body });
}

export async function deleteRecord(credentialId: number, domainId: number, recordId: number | string) {
  const query = { record_id: Number(recordId) };
  return createClient(credentialId).request<RainyunDnsReply>('DELETE', recordsPath(domainId), { query });
}
