/*
 * Turns the description of one DNS provider into a function that registers handlers for six
 * requests. A handler gets untyped arguments, splits off the credential and the zone, checks them
 * and the fields it needs, and then calls the client through a wrapper that logs failures.
 * Channels, argument names and checks come from the `DnsFamily` value, so the handlers need no
 * case for a single provider. Nothing is registered until the returned function is called.
 */
import type { RequestChannel } from '@bridge/declare';
import type {
  AliyunDnsRecord,
  DnsDomainOption,
  DnspodRecord,
  DnsRecordOptions,
  DnsRecordPage,
  RainyunDnsRecord,
  RainyunDnsReply,
} from '@bridge/dns';
import { membersOf } from '../core/checks';
import { handle, logged } from '../core/ipc';
import { validateCredentialId } from '../credential/checks';
import { validateHost, validateKeyword, validatePage, validateRecordType, validateValue } from './checks';
import type { RecordQuery } from './records';

type RecordPage =
  DnsRecordPage<DnspodRecord> | DnsRecordPage<AliyunDnsRecord> | DnsRecordPage<RainyunDnsRecord>;
type ChangeReply = { recordId?: number | string } | RainyunDnsReply;
type DeletionReply = void | RainyunDnsReply;

/** What differs between the providers. `Zone` is how one addresses a domain: by its name or by its id. */
export interface DnsFamily<Zone, RecordId, Data> {
  /**
   * The parameters are typed `never` so that channels with different argument shapes fit the same
   * field; the handlers read their arguments as unknown.
   */
  channels: {
    domainSimpleList: RequestChannel<(account: never) => DnsDomainOption[]>;
    recordList: RequestChannel<(query: never) => RecordPage>;
    recordOptions: RequestChannel<() => DnsRecordOptions>;
    createRecord: RequestChannel<(record: never) => ChangeReply>;
    modifyRecord: RequestChannel<(record: never) => ChangeReply>;
    deleteRecord: RequestChannel<(record: never) => DeletionReply>;
  };
  /** The provider's name in the titles of log entries. */
  label: string;
  /** The names of the arguments that hold these. */
  fields: { zone: string; type: string; host: string };
  /**
   * Throws on a bad value. What it returns, not the raw argument, is handed to the client.
   */
  checkZone: (value: unknown) => Zone;
  checkRecordId: (value: unknown) => RecordId;
  /** Whether the provider narrows its list by a keyword. */
  searches: boolean;
  client: {
    getDomainSimpleList(credentialId: number): Promise<DnsDomainOption[]>;
    getRecordList(credentialId: number, zone: Zone, options: RecordQuery): Promise<RecordPage>;
    getRecordOptions(): DnsRecordOptions;
    createRecord(credentialId: number, zone: Zone, data: Data): Promise<ChangeReply>;
    modifyRecord(credentialId: number, zone: Zone, data: Data & { recordId: RecordId }): Promise<ChangeReply>;
    deleteRecord(credentialId: number, zone: Zone, recordId: RecordId): Promise<DeletionReply>;
  };
}

/** Serves the six requests of a client. Only its own failures are logged, not those of the checks. */
export const requestsOf =
  <Zone, RecordId, Data>(family: DnsFamily<Zone, RecordId, Data>) =>
  () => {
    const { channels, label, fields, checkZone, checkRecordId, searches, client } = family;
    // The client's functions are passed on detached from `client`, so they must not rely on
    // `this`.
    const listDomains = logged(`获取${label}域名精简列表`, '', client.getDomainSimpleList);
    const listRecords = logged(`获取${label}解析记录列表`, '', client.getRecordList);
    const create = logged(`创建${label}解析记录`, '', client.createRecord);
    const modify = logged(`修改${label}解析记录`, '', client.modifyRecord);
    const remove = logged(`删除${label}解析记录`, '', client.deleteRecord);

    function checkTarget(args: unknown) {
      // With 'domain' as the zone field, { credentialId: 1, domain: 'example.com', value: 'v' }
      // leaves { value: 'v' } in `rest`, so the record data holds neither the credential nor the
      // zone.
      const { credentialId, [fields.zone]: zone, ...rest } = membersOf(args);
      return { credentialId: validateCredentialId(credentialId), zone: checkZone(zone), rest };
    }

    /** The provider judges the fields that are not checked here. */
    function checkRecord(data: Record<string, unknown>): Data {
      // The permitted types are the ones the client itself offers, so 'MX' passes for Rainyun,
      // whose list has it.
      validateRecordType(data[fields.type], client.getRecordOptions().types);
      const host = validateHost(data[fields.host], fields.host);
      validateValue(data.value);
      return { ...data, [fields.host]: host } as Data;
    }

    handle(channels.domainSimpleList, (args) =>
      listDomains(validateCredentialId(membersOf(args).credentialId)),
    );
    handle(channels.recordList, (args) => {
      const { credentialId, zone, rest } = checkTarget(args);
      const page = validatePage(rest.page);
      // A keyword that the provider would not use is dropped unchecked, so even one that is too
      // long raises no error there.
      const keyword = searches ? (validateKeyword(rest.keyword) as RecordQuery['keyword']) : undefined;
      return listRecords(credentialId, zone, { page, keyword });
    });
    handle(channels.recordOptions, client.getRecordOptions);
    handle(channels.createRecord, (args) => {
      const { credentialId, zone, rest } = checkTarget(args);
      return create(credentialId, zone, checkRecord(rest));
    });
    handle(channels.modifyRecord, (args) => {
      const { credentialId, zone, rest } = checkTarget(args);
      // Checked ahead of the record, so a missing id is reported before a wrong type.
      const recordId = checkRecordId(rest.recordId);
      // `rest` still holds the raw id, so the checked one has to come after the spread to replace
      // it.
      return modify(credentialId, zone, { ...checkRecord(rest), recordId });
    });
    handle(channels.deleteRecord, (args) => {
      const { credentialId, zone, rest } = checkTarget(args);
      return remove(credentialId, zone, checkRecordId(rest.recordId));
    });
  };
