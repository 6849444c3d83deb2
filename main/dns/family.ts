import type { SignatureOf } from '@bridge/channels';
import type { DnsDomainOption, DnsRecordOptions } from '@bridge/dns';
import { membersOf } from '../core/checks';
import { handle, logged } from '../core/ipc';
import { validateCredentialId } from '../credential/checks';
import { validateHost, validateKeyword, validatePage, validateRecordType, validateValue } from './checks';
import type { RecordQuery } from './records';

type Prefix = 'dnspod' | 'aliyundns' | 'rainyundns';
type Reply<Operation extends 'recordList' | 'createRecord' | 'deleteRecord'> = Promise<
  ReturnType<SignatureOf<`${Prefix}:${Operation}`>>
>;

/** What differs between the providers. `Zone` is how one addresses a domain: by its name or by its id. */
export interface DnsFamily<Zone, RecordId, Data> {
  prefix: Prefix;
  /** The provider's name in the titles of log entries. */
  label: string;
  /** The names of the arguments that hold these. */
  fields: { zone: string; type: string; host: string };
  checkZone: (value: unknown) => Zone;
  checkRecordId: (value: unknown) => RecordId;
  /** Whether the provider narrows its list by a keyword. */
  searches: boolean;
  provider: {
    getDomainSimpleList(credentialId: number): Promise<DnsDomainOption[]>;
    getRecordList(credentialId: number, zone: Zone, options: RecordQuery): Reply<'recordList'>;
    getRecordOptions(): DnsRecordOptions;
    createRecord(credentialId: number, zone: Zone, data: Data): Reply<'createRecord'>;
    modifyRecord(
      credentialId: number,
      zone: Zone,
      data: Data & { recordId: RecordId },
    ): Reply<'createRecord'>;
    deleteRecord(credentialId: number, zone: Zone, recordId: RecordId): Reply<'deleteRecord'>;
  };
}

/** Registers the six requests of a provider. Only its own failures are logged, not those of the checks. */
export function registerFamily<Zone, RecordId, Data>(family: DnsFamily<Zone, RecordId, Data>): void {
  const { prefix, label, fields, checkZone, checkRecordId, searches, provider } = family;
  const listDomains = logged(`获取${label}域名精简列表`, '', provider.getDomainSimpleList);
  const listRecords = logged(`获取${label}解析记录列表`, '', provider.getRecordList);
  const create = logged(`创建${label}解析记录`, '', provider.createRecord);
  const modify = logged(`修改${label}解析记录`, '', provider.modifyRecord);
  const remove = logged(`删除${label}解析记录`, '', provider.deleteRecord);

  function checkTarget(args: unknown) {
    const { credentialId, [fields.zone]: zone, ...rest } = membersOf(args);
    return { credentialId: validateCredentialId(credentialId), zone: checkZone(zone), rest };
  }

  /** The provider judges the fields that are not checked here. */
  function checkRecord(data: Record<string, unknown>): Data {
    validateRecordType(data[fields.type], provider.getRecordOptions().types);
    const host = validateHost(data[fields.host], fields.host);
    validateValue(data.value);
    return { ...data, [fields.host]: host } as Data;
  }

  handle(`${prefix}:domainSimpleList`, (args) =>
    listDomains(validateCredentialId(membersOf(args).credentialId)),
  );
  handle(`${prefix}:recordList`, (args) => {
    const { credentialId, zone, rest } = checkTarget(args);
    const page = validatePage(rest.page);
    const keyword = searches ? (validateKeyword(rest.keyword) as RecordQuery['keyword']) : undefined;
    return listRecords(credentialId, zone, { page, keyword });
  });
  handle(`${prefix}:recordOptions`, provider.getRecordOptions);
  handle(`${prefix}:createRecord`, (args) => {
    const { credentialId, zone, rest } = checkTarget(args);
    return create(credentialId, zone, checkRecord(rest));
  });
  handle(`${prefix}:modifyRecord`, (args) => {
    const { credentialId, zone, rest } = checkTarget(args);
    const recordId = checkRecordId(rest.recordId);
    return modify(credentialId, zone, { ...checkRecord(rest), recordId });
  });
  handle(`${prefix}:deleteRecord`, (args) => {
    const { credentialId, zone, rest } = checkTarget(args);
    return remove(credentialId, zone, checkRecordId(rest.recordId));
  });
}
