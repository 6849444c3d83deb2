import type {
  AliyunDnsRecord,
  DnsDomainOption,
  DnspodRecord,
  DnsRecordOptions,
  DnsRecordPage,
  RainyunDnsRecord,
} from '@bridge/dns';

/** Whose records these are. `zone` is the domain as its provider addresses it: by name or by id. */
export interface DnsOwner {
  credentialId: number | string;
  zone: number | string;
}

/** A record of any provider, as the table and the dialog read it. */
export interface DnsRow {
  id: number | string;
  host: string;
  type: string;
  line?: string;
  value: string;
  ttl?: number;
  /** Aliyun's MX priority, Rainyun's level. */
  priority?: number;
  enabled: boolean;
  remark?: string;
  updatedOn?: string;
  product?: string;
  /** What a change must repeat, or the provider resets it. */
  kept?:
    Pick<DnspodRecord, 'status' | 'weight'> | Pick<RainyunDnsRecord, 'rain_product_id' | 'rain_product_type'>;
}

export interface DnsForm {
  host: string;
  type: string;
  line: string;
  value: string;
  ttl: number;
  /** Null while its field is empty. */
  priority: number | null;
  remark: string;
}

export interface DnsRequests {
  domains: (credentialId: number | string) => Promise<DnsDomainOption[]>;
  options: () => Promise<DnsRecordOptions>;
  list: (owner: DnsOwner, page: number, keyword: string) => Promise<DnsRecordPage<DnsRow>>;
  create: (owner: DnsOwner, form: DnsForm) => Promise<unknown>;
  modify: (owner: DnsOwner, form: DnsForm, row: DnsRow) => Promise<unknown>;
  remove: (owner: DnsOwner, row: DnsRow) => Promise<unknown>;
}

const withRows = <Listed>(page: DnsRecordPage<Listed>, toRow: (record: Listed) => DnsRow) => ({
  ...page,
  records: page.records.map(toRow),
});

const byName = ({ credentialId, zone }: DnsOwner) => ({ credentialId, domain: String(zone) });

const namedQuery = (owner: DnsOwner, page: number, keyword: string) => ({
  ...byName(owner),
  ...(keyword && { keyword }),
  page,
});

const namedRow = (record: DnspodRecord | AliyunDnsRecord): DnsRow => ({
  id: record.recordId,
  host: record.name,
  type: record.type,
  line: record.line,
  value: record.value,
  ttl: record.ttl,
  priority: record.mx,
  enabled: record.status === 'ENABLE',
  remark: record.remark,
  updatedOn: record.updatedOn,
});

const namedFields = (owner: DnsOwner, { host, type, line, value, ttl }: DnsForm) => ({
  ...byName(owner),
  ...(host && { subDomain: host }),
  recordType: type,
  line,
  value,
  ttl,
});

export const dnspodRequests: DnsRequests = {
  domains: (credentialId) => api.dnspodDomainSimpleList({ credentialId }),
  options: () => api.dnspodRecordOptions(),
  list: async (...query) =>
    withRows(await api.dnspodRecordList(namedQuery(...query)), (record) => ({
      ...namedRow(record),
      kept: { status: record.status, weight: record.weight },
    })),
  create: (owner, form) =>
    api.dnspodCreateRecord({ ...namedFields(owner, form), ...(form.remark && { remark: form.remark }) }),
  modify: (owner, form, { id, kept }) =>
    api.dnspodModifyRecord({
      ...namedFields(owner, form),
      ...kept,
      remark: form.remark,
      recordId: Number(id),
    }),
  remove: (owner, { id }) => api.dnspodDeleteRecord({ ...byName(owner), recordId: Number(id) }),
};

const aliyunFields = (owner: DnsOwner, form: DnsForm) => ({
  ...namedFields(owner, form),
  ...(form.type === 'MX' && { mx: form.priority ?? undefined }),
});

/** Type and priority are fixed while a record is edited. */
const isUnchanged = (form: DnsForm, row: DnsRow) =>
  (form.host.trim() || '@') === row.host &&
  form.line === row.line &&
  form.value === row.value &&
  form.ttl === row.ttl;

export const aliyunRequests: DnsRequests = {
  domains: (credentialId) => api.aliyunDnsDomainSimpleList({ credentialId }),
  options: () => api.aliyunDnsRecordOptions(),
  list: async (...query) => withRows(await api.aliyunDnsRecordList(namedQuery(...query)), namedRow),
  create: (owner, form) => api.aliyunDnsCreateRecord(aliyunFields(owner, form)),
  modify: (owner, form, row) =>
    api.aliyunDnsModifyRecord({
      ...aliyunFields(owner, form),
      recordId: String(row.id),
      unchanged: isUnchanged(form, row),
    }),
  remove: (owner, { id }) => api.aliyunDnsDeleteRecord({ ...byName(owner), recordId: String(id) }),
};

const byId = ({ credentialId, zone }: DnsOwner) => ({ credentialId, domainId: zone });

const rainyunRow = (record: RainyunDnsRecord): DnsRow => ({
  id: record.record_id,
  host: record.host,
  type: record.type,
  line: record.line,
  value: record.value,
  ttl: record.ttl,
  priority: record.level,
  enabled: !record.isPaused,
  product: record.rain_product_type,
  kept: { rain_product_id: record.rain_product_id, rain_product_type: record.rain_product_type },
});

const rainyunFields = (owner: DnsOwner, { host, type, line, value, ttl, priority }: DnsForm) => ({
  ...byId(owner),
  ...(host && { host }),
  type,
  line,
  value,
  ttl,
  level: priority ?? undefined,
});

export const rainyunRequests: DnsRequests = {
  domains: (credentialId) => api.rainyunDnsDomainSimpleList({ credentialId }),
  options: () => api.rainyunDnsRecordOptions(),
  list: async (owner, page) => withRows(await api.rainyunDnsRecordList({ ...byId(owner), page }), rainyunRow),
  create: (owner, form) => api.rainyunDnsCreateRecord(rainyunFields(owner, form)),
  modify: (owner, form, { id, kept }) =>
    api.rainyunDnsModifyRecord({ ...rainyunFields(owner, form), ...kept, recordId: Number(id) }),
  remove: (owner, { id }) => api.rainyunDnsDeleteRecord({ ...byId(owner), recordId: Number(id) }),
};
