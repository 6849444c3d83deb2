/*
 * Adds, finds and removes the TXT records that prove control over a domain, behind one interface
 * for all providers. A caller adds a record and keeps the id, or looks the id up by host and
 * value, and passes it to `remove`. One implementation addresses the zone by name and takes the
 * client as a parameter; the other is fixed to Rainyun and needs the id of the domain.
 */
import type { AliyunDnsRecord, DnspodRecord, DnsRecordPage } from '@bridge/dns';
import type * as aliyun from './aliyun';
import type * as dnspod from './dnspod';
import * as rainyun from './rainyun';

/** The proof of control over a name, as a certificate authority asks for it. */
export interface TxtRecord {
  credentialId: number;
  domain: string;
  /**
   * Optional here, but the Rainyun operations throw without it.
   */
  domainId?: number;
  /** Relative to the zone. */
  txtHost: string;
  value: string;
}

export type RecordId = number | string;

export interface TxtOperations {
  add(record: TxtRecord): Promise<RecordId | undefined>;
  findRecordId(record: TxtRecord): Promise<RecordId | undefined>;
  remove(record: TxtRecord, recordId: RecordId): Promise<unknown>;
}

/** The first record that fits, on whatever page of the provider's list it is. */
async function findRecord<Row>(
  readPage: (page: number) => Promise<DnsRecordPage<Row>>,
  fits: (row: Row) => boolean,
): Promise<Row | undefined> {
  for (let page = 1; ; page++) {
    const { records, hasMore } = await readPage(page);
    const found = records.find(fits);
    // The check for an empty page ends the loop even if the provider's total keeps claiming that
    // more records follow.
    if (found || !hasMore || !records.length) return found;
  }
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
    // The provider's filter merely shortens the search. Host and value are compared exactly, since
    // a name can carry several TXT records.
    const found = await findRecord<AliyunDnsRecord | DnspodRecord>(
      (page) =>
        client.getRecordList(credentialId, domain, { [hostFilter]: txtHost, recordType: 'TXT', page }),
      (record) => record.name === txtHost && record.value === value,
    );
    return found?.recordId;
  },
  remove: ({ credentialId, domain }, recordId) => client.deleteRecord(credentialId, domain, recordId),
});

function domainIdOf({ domainId }: TxtRecord): number {
  // Refuses 0 as well as undefined.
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
    // The id is taken from either place in the reply; if both lack it, the caller gets undefined.
    return reply?.data?.record_id ?? reply?.record_id;
  },
  async findRecordId(record) {
    const found = await findRecord(
      (page) => rainyun.getRecordList(record.credentialId, domainIdOf(record), { page }),
      ({ host, value }) => host === record.txtHost && value === record.value,
    );
    return found?.record_id;
  },
  remove: (record, recordId) => rainyun.deleteRecord(record.credentialId, domainIdOf(record), recordId),
};
