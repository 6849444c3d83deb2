/*
 * Joins a jar's formatted size with its modification time, leaving the time out when undefined or
 * empty.
 */
import { formatSize } from '@/lib/size';

/** "18.2MB，更新于 2026-01-05 10:00:00" */
export function describeJar(size: number | undefined, modified: string | undefined): string {
  const sizeText = formatSize(size, { separator: '', largest: 'GB' });
  return modified ? `${sizeText}，更新于 ${modified}` : sizeText;
}
