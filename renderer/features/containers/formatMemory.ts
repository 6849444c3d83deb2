import { formatSize } from '@/lib/size';

/** A container's memory, given in bytes. There is no step for kilobytes. */
export const formatMemory = (bytes = 0) =>
  bytes < 1024 ** 2 ? `${bytes} B` : formatSize(bytes, { decimals: { GB: 1 }, largest: 'GB' });
