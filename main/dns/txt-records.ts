import type * as aliyun from './aliyun';
import type * as dnspod from './dnspod';
import * as rainyun from './rainyun';

/** The proof of control over a name, as a certificate authority asks for it. */
export interface TxtRecord {
  credentialId: number;
  domain: string;
  domainId?: number;
  /** Relative to the zone. */
  txtHost: string;
  value: string;
}

export type RecordId = number | string;

export interface TxtOperations {
  add(record: TxtRecord): Promise<RecordId | undefined>;
  /** Reads the first page only. */
  findRecordId(record: TxtRecord): Promise<RecordId | undefined>;
  remove(record: TxtRecord, recordId: RecordId): Promise<unknown>;
}

/** Aliyun and DNSPod differ only in the name of the default line and in that of the filter for a host. */
export const txtByDomainName = (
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

export const txtByDomainId: TxtOperations = {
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
