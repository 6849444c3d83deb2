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

export async function addTxt(record: ChallengeRecord): Promise<PublishedTxt> {
  const { txtRecords } = DNS_PROVIDERS[record.provider];
  try {
    return { ...record, recordId: await txtRecords.add(record) };
  } catch (error) {
    // An issuance that was interrupted may have left it: the CA goes on asking for the same value.
    const recordId = await txtRecords.findRecordId(record).catch(() => undefined);
    if (!recordId) throw error;
    return { ...record, recordId };
  }
}

/** Does nothing when the record has no id and cannot be found. */
export async function removeTxt(record: PublishedTxt): Promise<void> {
  const { txtRecords } = DNS_PROVIDERS[record.provider];
  const recordId = record.recordId || (await txtRecords.findRecordId(record));
  if (recordId) await txtRecords.remove(record, recordId);
}
