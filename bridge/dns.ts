import { request } from './declare';

/** The types of credential that open an account at a DNS provider, and what the L2 master calls that provider. */
export const DNS_ACCOUNTS = {
  'aliyun-key': 'aliyun',
  'tencent-key': 'tencent',
  'rainyun-key': 'rainyun',
} as const;
export type DnsAccountType = keyof typeof DNS_ACCOUNTS;
export type DnsProviderCode = (typeof DNS_ACCOUNTS)[DnsAccountType];

export interface DnsDomainOption {
  /** A number at DNSPod and Rainyun, a text at Aliyun. */
  domainId: number | string;
  name: string;
}

export interface DnsRecordPage<Row> {
  /** Counts the NS records too, which DNSPod and Aliyun pages leave out. */
  total: number;
  page: number;
  pageSize: number;
  hasMore: boolean;
  records: Row[];
}

/** A provider's choices for the record form. */
export interface DnsRecordOptions {
  types: string[];
  lines: { name: string; value: string }[];
  /** The values are seconds. */
  ttlOptions: { label: string; value: number }[];
}

/** What the rows of DNSPod and Aliyun share. A field that the provider leaves out is absent. */
interface NamedRecord<RecordId> {
  recordId: RecordId;
  /** The host record. */
  name: string;
  type: string;
  line?: string;
  lineId?: string;
  value: string;
  ttl?: number;
  mx?: number;
  weight?: number | null;
  /** "ENABLE" for an enabled record. */
  status?: string;
  remark?: string;
  updatedOn?: string;
}

export interface DnspodRecord extends NamedRecord<number> {
  groupId?: number;
}

/** The id stays a text: it has more digits than a number holds. */
export interface AliyunDnsRecord extends NamedRecord<string> {
  locked?: boolean;
  updateTimestamp?: number;
  createTimestamp?: number;
}

/** Keeps Rainyun's own field names. */
export interface RainyunDnsRecord {
  record_id: number;
  host: string;
  value: string;
  type: string;
  ttl?: number;
  line?: string;
  is_pause?: unknown;
  level?: number;
  rain_product_id?: number;
  rain_product_type?: string;
  isPaused: boolean;
}

/** The record table shows these names even when the options could not be read. */
export const RAINYUN_LINES: DnsRecordOptions['lines'] = [
  { name: '默认', value: 'DEFAULT' },
  { name: '电信', value: 'LTEL' },
  { name: '联通', value: 'LCNC' },
  { name: '移动', value: 'LMOB' },
  { name: '教育网', value: 'LEDU' },
  { name: '搜索引擎', value: 'LSEO' },
  { name: '境外', value: 'LFOR' },
];

export interface DnspodRecordData {
  recordType: string;
  subDomain?: string;
  value: string;
  line: string;
  ttl?: number;
  /** At a change, an empty one deletes the remark. */
  remark?: string;
}

/** DNSPod resets the status and the weight of a record whose change does not repeat them. */
export type DnspodRecordChange = DnspodRecordData & Pick<DnspodRecord, 'recordId' | 'status' | 'weight'>;

export interface AliyunDnsRecordData {
  recordType: string;
  subDomain?: string;
  value: string;
  line?: string;
  ttl?: number;
  mx?: number;
}

export interface RainyunDnsRecordData {
  type: string;
  host?: string;
  value: string;
  line?: string;
  ttl?: number;
  level?: number;
}

export type AliyunDnsRecordChange = AliyunDnsRecordData & {
  /** Whether the record already has these values. */
  unchanged?: boolean;
};

/** Rainyun takes a record's product away when a change does not repeat it. */
export type RainyunDnsRecordChange = RainyunDnsRecordData &
  Pick<RainyunDnsRecord, 'rain_product_id' | 'rain_product_type'>;

/** The reply to a change, as Rainyun sent it; only that to a creation may name the record. */
export type RainyunDnsReply = { data?: { record_id?: number } | null; record_id?: number } | null;

/** Ids that a page takes from its address may be texts; the main process checks them. */
interface Account {
  credentialId: number | string;
}
type ByName = Account & { domain: string };
type ById = Account & { domainId: number | string };
type Search = { keyword?: string; page?: number };

export const dnspod = {
  dnspodDomainSimpleList: request<(account: Account) => DnsDomainOption[]>('dnspod:domainSimpleList'),
  dnspodRecordList: request<(query: ByName & Search) => DnsRecordPage<DnspodRecord>>('dnspod:recordList'),
  dnspodRecordOptions: request<() => DnsRecordOptions>('dnspod:recordOptions'),
  dnspodCreateRecord:
    request<(record: ByName & DnspodRecordData) => { recordId?: number }>('dnspod:createRecord'),
  dnspodModifyRecord:
    request<(record: ByName & DnspodRecordChange) => { recordId?: number }>('dnspod:modifyRecord'),
  dnspodDeleteRecord: request<(record: ByName & { recordId: number }) => void>('dnspod:deleteRecord'),
};

export const aliyunDns = {
  aliyunDnsDomainSimpleList: request<(account: Account) => DnsDomainOption[]>('aliyundns:domainSimpleList'),
  aliyunDnsRecordList:
    request<(query: ByName & Search) => DnsRecordPage<AliyunDnsRecord>>('aliyundns:recordList'),
  aliyunDnsRecordOptions: request<() => DnsRecordOptions>('aliyundns:recordOptions'),
  aliyunDnsCreateRecord:
    request<(record: ByName & AliyunDnsRecordData) => { recordId?: string }>('aliyundns:createRecord'),
  aliyunDnsModifyRecord:
    request<(record: ByName & AliyunDnsRecordChange & { recordId: string }) => { recordId?: string }>(
      'aliyundns:modifyRecord',
    ),
  aliyunDnsDeleteRecord: request<(record: ByName & { recordId: string }) => void>('aliyundns:deleteRecord'),
};

export const rainyunDns = {
  rainyunDnsDomainSimpleList: request<(account: Account) => DnsDomainOption[]>('rainyundns:domainSimpleList'),
  rainyunDnsRecordList:
    request<(query: ById & { page?: number }) => DnsRecordPage<RainyunDnsRecord>>('rainyundns:recordList'),
  rainyunDnsRecordOptions: request<() => DnsRecordOptions>('rainyundns:recordOptions'),
  rainyunDnsCreateRecord:
    request<(record: ById & RainyunDnsRecordData) => RainyunDnsReply>('rainyundns:createRecord'),
  rainyunDnsModifyRecord:
    request<(record: ById & RainyunDnsRecordChange & { recordId: number }) => RainyunDnsReply>(
      'rainyundns:modifyRecord',
    ),
  rainyunDnsDeleteRecord:
    request<(record: ById & { recordId: number }) => RainyunDnsReply>('rainyundns:deleteRecord'),
};
