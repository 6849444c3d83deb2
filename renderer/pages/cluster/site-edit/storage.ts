/*
 * Reads how much archive room is used and describes it as a text with a tag kind that follows the
 * used share.
 */
import { l2 } from '@/lib/agent';
import { formatSize } from '@/lib/size';
import type { TagKind } from '@/lib/tags';

/** The room for uploaded archives at the L2 master, in bytes. */
interface ContentStorage {
  used?: number;
  max?: number;
}

const DEFAULT_MAX = 500 * 1024 * 1024;

export const readStorage = () => l2().get<ContentStorage | null>('/caddy/storage');

/**
 * Both bounds are exclusive: a share of exactly 0.9 is still a warning.
 */
function kindOf(share: number): TagKind {
  if (share > 0.9) return 'danger';
  return share > 0.7 ? 'warning' : 'success';
}

export function describeStorage(storage?: ContentStorage | null) {
  const used = storage?.used || 0;
  // A maximum of 0 also takes the default, which keeps the division below from dividing by zero.
  const max = storage?.max || DEFAULT_MAX;
  const sizes = [used, max].map((size) => formatSize(size, { decimals: 2, trim: true }));
  return { text: sizes.join(' / '), kind: kindOf(used / max) };
}
