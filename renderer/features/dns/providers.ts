import { RAINYUN_LINES, type DnsAccountType, type DnsDomainOption, type DnsRecordOptions } from '@bridge/dns';
import { aliyunRequests, dnspodRequests, rainyunRequests, type DnsRequests } from './requests';

export interface PriorityField {
  label: string;
  max: number;
  /** Shown only for this record type. */
  onlyFor?: string;
  tip?: string;
}

/** All that the pages know of a provider. */
export interface DnsProvider {
  credentialType: DnsAccountType;
  name: string;
  /** What its accounts call the service. */
  service: string;
  /** The name of the route to its records. */
  route: string;
  requests: DnsRequests;
  credentialPlaceholder: string;
  /** By which of its two keys the provider addresses a domain. */
  zoneKey: keyof DnsDomainOption;
  /** The provider searches and the pager steps; or the loaded page is searched and the pager has numbers. */
  listing: 'stepped' | 'numbered';
  searchPlaceholder: string;
  /** Takes the whole list's place until a domain is chosen. */
  noDomainText?: string;
  /** Beyond those that every provider has. */
  columns: ('priority' | 'remark' | 'updatedOn' | 'product')[];
  /** For a provider whose line codes are shown by name. */
  lineNames?: DnsRecordOptions['lines'];
  disabledLabel: string;
  assistantHeader: string;
  form: { line: string; ttl: number; checksHost?: boolean; remark?: boolean; priority?: PriorityField };
}

const BY_NAME = {
  zoneKey: 'name',
  listing: 'stepped',
  searchPlaceholder: '搜索主机记录...',
  disabledLabel: '禁用',
} as const;

export const DNS_PROVIDERS: DnsProvider[] = [
  {
    credentialType: 'aliyun-key',
    name: '阿里云',
    service: '阿里云 DNS',
    route: 'cloud-aliyun-dns',
    ...BY_NAME,
    requests: aliyunRequests,
    credentialPlaceholder: '请选择阿里云凭证',
    columns: ['updatedOn'],
    assistantHeader: '【阿里云 DNS 解析管理】',
    form: {
      line: 'default',
      ttl: 600,
      checksHost: true,
      priority: { label: 'MX 优先级', max: 50, onlyFor: 'MX' },
    },
  },
  {
    credentialType: 'tencent-key',
    name: '腾讯云',
    service: '腾讯云 DNSPod',
    route: 'cloud-dnspod',
    ...BY_NAME,
    requests: dnspodRequests,
    credentialPlaceholder: '请选择腾讯云服务商凭证',
    columns: ['remark', 'updatedOn'],
    assistantHeader: '【DNSpod 解析管理】',
    form: { line: '默认', ttl: 600, checksHost: true, remark: true },
  },
  {
    credentialType: 'rainyun-key',
    name: '雨云',
    service: '雨云',
    route: 'cloud-rainyun-dns',
    requests: rainyunRequests,
    credentialPlaceholder: '请选择雨云凭证',
    zoneKey: 'domainId',
    listing: 'numbered',
    searchPlaceholder: '搜索主机记录/记录值...',
    noDomainText: '请先选择雨云凭证与域名',
    columns: ['priority', 'product'],
    lineNames: RAINYUN_LINES,
    disabledLabel: '暂停',
    assistantHeader: '【雨云 DNS 解析管理】',
    form: {
      line: 'DEFAULT',
      ttl: 300,
      priority: { label: '优先等级 (1-100)', max: 100, tip: '默认 10，通常无需修改' },
    },
  },
];
