import type { AcmeProvider } from '@bridge/certificate';
import * as aliyun from '../../dns/aliyun';
import * as dnspod from '../../dns/dnspod';
import * as rainyun from '../../dns/rainyun';

interface TxtRecord {
  provider: AcmeProvider;
  credentialId: number;
  domain: string;
  domainId?: number;
  /** Relative to the zone. */
  txtHost: string;
  value: string;
}

type RecordId = number | string;

export interface PublishedTxt extends TxtRecord {
  /** Absent when the provider's reply named none. */
  recordId?: RecordId;
}

interface TxtOperations {
  add(record: TxtRecord): Promise<RecordId | undefined>;
  /** Reads the first page only. */
  findRecordId(record: TxtRecord): Promise<RecordId | undefined>;
  remove(record: TxtRecord, recordId: RecordId): Promise<unknown>;
}

/** Aliyun and DNSPod differ only in the name of the default line and in that of the filter for a host. */
const byDomainName = (
  client: typeof aliyun | typeof dnspod,
  line: string,
  hostFilter: 'keyword' | 'subdomain',
): TxtOperations => ({
  async add({ credentialId, domain, txtHost, value }) {
    const data = { recordType: 'TXT', subDomain: txtHost, value, line };
    return (await client.createRecord(credentialId, domain, data)).recordId;
  },
  async findRecordId({ credentialId, domain, txtHost, value }) {
    const query = { [hostFilter]: txtHost, recordType: 'TXT' };
    const { records } = await client.getRecordList(credentialId, domain, query);
    return records.find((record) => record.name === txtHost && record.value === value)?.recordId;
  },
  remove: ({ credentialId, domain }, recordId) => client.deleteRecord(credentialId, domain, recordId),
});

function domainIdOf({ domainId }: TxtRecord): number {
  if (!domainId) throw new Error('雨云服务需要 domainId 参数');
  return domainId;
}

const atRainyun: TxtOperations = {
  async add(record) {
    const data = {
      host: record.txtHost,
      type: 'TXT',
      value: record.value,
      line: 'DEFAULT',
      ttl: 300,
      level: 10,
    };
    const reply = await rainyun.createRecord(record.credentialId, domainIdOf(record), data);
    return reply?.data?.record_id ?? reply?.record_id;
  },
  async findRecordId(record) {
    const { records } = await rainyun.getRecordList(record.credentialId, domainIdOf(record));
    return records.find(({ host, value }) => host === record.txtHost && value === record.value)?.record_id;
  },
  remove: (record, recordId) => rainyun.deleteRecord(record.credentialId, domainIdOf(record), recordId),
};

const PROVIDERS: Record<AcmeProvider, TxtOperations> = {
  aliyun: byDomainName(aliyun, 'default', 'keyword'),
  tencent: byDomainName(dnspod, '默认', 'subdomain'),
  rainyun: atRainyun,
};

export const SUPPORTED_PROVIDERS = Object.keys(PROVIDERS) as AcmeProvider[];

export const addTxt = async (record: TxtRecord): Promise<PublishedTxt> => ({
  ...record,
  recordId: await PROVIDERS[record.provider].add(record),
});

/** Does nothing when the record has no id and cannot be found. */
export async function removeTxt(record: PublishedTxt): Promise<void> {
  const operations = PROVIDERS[record.provider];
  const recordId = record.recordId || (await operations.findRecordId(record));
  if (recordId) await operations.remove(record, recordId);
}
