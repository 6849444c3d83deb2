import { canonicalHost } from '@/lib/canonicalHost';
import { cleanIpcError } from '@/lib/feedback';
import { listRecords, type DnsSwitchConfig } from './api';

/** What the host's A and AAAA records hold, on whatever page of the domain's list they are. */
async function listAddresses({ credential_id, domain_id, host }: DnsSwitchConfig): Promise<string[]> {
  const account = { credentialId: credential_id, domainId: domain_id };
  const addresses: string[] = [];
  for (let page = 1; ; page++) {
    const { records, hasMore } = await api.rainyunDnsRecordList({ ...account, page });
    for (const record of records)
      if (['A', 'AAAA'].includes(record.type) && record.host.toLowerCase() === host.toLowerCase())
        addresses.push(record.value);
    if (!hasMore || !records.length) return addresses;
  }
}

/** What the operator should know before the switch takes a host over: it removes the addresses that it does not know. */
export async function takeoverWarning(
  config: DnsSwitchConfig,
  name: string,
  fallbackIp = '',
): Promise<string | undefined> {
  try {
    const [addresses, records] = await Promise.all([listAddresses(config), listRecords()]);
    const known = [fallbackIp, ...records.map(({ ip_address }) => ip_address)].map(canonicalHost);
    const unknown = new Set(addresses.filter((address) => !known.includes(canonicalHost(address))));
    if (!unknown.size) return undefined;
    return `${name} 现有的解析 ${[...unknown].join('、')} 不在探测记录中，启用后会被 L2 删除。仍要使用的地址，请先加入探测记录。`;
  } catch (failure) {
    const reason = cleanIpcError(failure, '请求失败');
    return `没能读取 ${name} 现有的解析（${reason}）。其中不在探测记录中的地址，启用后会被 L2 删除。`;
  }
}
