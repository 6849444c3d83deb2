import type { RecordTarget } from './api';

export const MAX_RECORDS = 20;

/** How long the L2 master takes for the cycle that a change starts. */
export const CYCLE_DELAY = 3000;

export const isHostLabel = (host: string) => /^[a-zA-Z0-9]{1,63}$/.test(host);

export function isFallbackAddress(address: string): boolean {
  const parts = address.split('.');
  return parts.length === 4 && parts.every((part) => /^(0|[1-9]\d{0,2})$/.test(part) && Number(part) <= 255);
}

/** Only the rough shape: the L2 master judges the address. */
export function addressProblem(type: RecordTarget['ip_type'], address: string): string | undefined {
  if (type === 'ipv6') return address.includes(':') ? undefined : '无效的 IPv6 地址';
  return /^\d{1,3}(\.\d{1,3}){3}$/.test(address.trim()) ? undefined : '无效的 IPv4 地址';
}
