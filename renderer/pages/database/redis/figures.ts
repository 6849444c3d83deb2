import type { Count, RedisHealth, RedisInfo } from '@/features/databases/redis';
import type { TagKind } from '@/lib/tags';

export const MEGABYTE = 2 ** 20;

/** 0 for what is missing or no number. */
export const wholeNumber = (count?: Count) => Number.parseInt(String(count), 10) || 0;

export const orDash = (value?: Count) => (!value || value === '0' ? '-' : String(value));

export function formatMaxmemory(maxmemory?: Count): string {
  const bytes = wholeNumber(maxmemory);
  return bytes ? `${Math.floor(bytes / MEGABYTE)} MB` : '不限制';
}

/** Empty until a key has been looked up. */
export function hitRate({ keyspaceHits, keyspaceMisses }: RedisInfo): string {
  const hits = wholeNumber(keyspaceHits);
  const lookups = hits + wholeNumber(keyspaceMisses);
  return lookups ? `${((hits / lookups) * 100).toFixed(1)}%` : '';
}

/** The configuration has a password that the running server does not know yet. */
export const awaitsRestart = ({ running, reachable, authRequired, authValid }: RedisHealth) =>
  running && reachable && authRequired && !authValid;

export function healthOf(status?: RedisHealth | null): [label: string, tag: TagKind] {
  if (!status) return ['-', 'info'];
  if (status.containerExists === false) return ['容器不存在', 'info'];
  if (!status.running) return ['未运行', 'info'];
  if (!status.reachable) return ['异常', 'danger'];
  return awaitsRestart(status) ? ['待重启生效', 'warning'] : ['正常', 'success'];
}
