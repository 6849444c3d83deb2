import type { DnsProviderCode } from '@bridge/dns';
import { DNS_PROVIDERS } from '../../dns/providers';
import type { RecordId, TxtRecord } from '../../dns/txt-records';

interface ChallengeRecord extends TxtRecord {
  provider: DnsProviderCode;
}

export interface PublishedTxt extends ChallengeRecord {
  /** Absent when the provider's reply named none. */
  recordId?: RecordId;
}

export const addTxt = async (record: ChallengeRecord): Promise<PublishedTxt> => ({
  ...record,
  recordId: await DNS_PROVIDERS[record.provider].txtRecords.add(record),
});

/** Does nothing when the record has no id and cannot be found. */
export async function removeTxt(record: PublishedTxt): Promise<void> {
  const { txtRecords } = DNS_PROVIDERS[record.provider];
  const recordId = record.recordId || (await txtRecords.findRecordId(record));
  if (recordId) await txtRecords.remove(record, recordId);
}
