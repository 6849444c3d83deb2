import type { RedisConfig, RedisConfigChanges } from '@/features/databases/redis';
import { MEGABYTE, wholeNumber } from './figures';

/** How a card shows a part of the configuration, and which of the server's settings its values would change. */
export interface ConfigForm<Values> {
  valuesOf: (config: RedisConfig) => Values;
  changesOf: (values: Values, config: RedisConfig) => RedisConfigChanges;
}

export const PERSISTENCE: ConfigForm<{ save: string; appendonly: boolean; appendfsync: string }> = {
  valuesOf: (config) => ({
    save: config.save ?? '',
    appendonly: config.appendonly === 'yes',
    appendfsync: config.appendfsync || 'everysec',
  }),
  changesOf({ save, appendonly, appendfsync }, config) {
    const shown = PERSISTENCE.valuesOf(config);
    return {
      ...(save !== shown.save && { save }),
      ...(appendonly !== shown.appendonly && { appendonly: appendonly ? 'yes' : 'no' }),
      ...(appendonly && appendfsync !== config.appendfsync && { appendfsync }),
    };
  },
};

/** `megabytes` is null while its box is empty. */
export const MEMORY: ConfigForm<{ unlimited: boolean; megabytes: number | null; policy: string }> = {
  valuesOf(config) {
    const bytes = wholeNumber(config.maxmemory);
    return {
      unlimited: bytes === 0,
      // Rounded down to 0, a tiny limit would be saved as no limit at all.
      megabytes: bytes > 0 ? Math.max(1, Math.floor(bytes / MEGABYTE)) : 256,
      policy: config.maxmemoryPolicy || 'noeviction',
    };
  },
  changesOf({ unlimited, megabytes, policy }, config) {
    const bytes = unlimited ? 0 : (megabytes ?? 0) * MEGABYTE;
    if (!unlimited && !bytes) return {};
    return {
      ...(bytes !== wholeNumber(config.maxmemory) && { maxmemory: String(bytes) }),
      ...(policy !== MEMORY.valuesOf(config).policy && { 'maxmemory-policy': policy }),
    };
  },
};
