import type { DnsDomainOption } from '@bridge/dns';

const DOMAIN_LISTS = {
  'tencent-key': 'dnspodDomainSimpleList',
  'aliyun-key': 'aliyunDnsDomainSimpleList',
  'rainyun-key': 'rainyunDnsDomainSimpleList',
} as const;

/** The types of credential that open an account at a DNS provider. */
export type DnsCredentialType = keyof typeof DOMAIN_LISTS;

export const listDomains = (
  type: DnsCredentialType,
  credentialId: number | string,
): Promise<DnsDomainOption[]> => api[DOMAIN_LISTS[type]]({ credentialId });
