import { formatSize } from '@/lib/size';

/** The size of a backup file, given in bytes. */
export const formatBackupSize = (bytes?: number | null) =>
  formatSize(bytes, { decimals: { KB: 1, MB: 2, GB: 2 }, largest: 'GB', missing: '-' });
