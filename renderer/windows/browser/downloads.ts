/*
 * Holds the browser's download records and turns a record into its status text. The list is
 * replaced as a whole and sorted on the way in; whether a download is still under way is derived
 * from it.
 */
import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import type { BrowserDownloadRecord } from '@bridge/window';
import { formatSize } from '@/lib/size';

export const isActive = ({ state }: BrowserDownloadRecord) => state === 'progressing' || state === 'paused';

export const useBrowserDownloadStore = defineStore('browserDownload', () => {
  /** Newest first. */
  const downloads = ref<BrowserDownloadRecord[]>([]);
  const hasActive = computed(() => downloads.value.some(isActive));

  function setList(list?: BrowserDownloadRecord[] | null): void {
    // Sorts a copy by falling id, so the caller's array keeps its order; a missing list empties
    // the store.
    downloads.value = (list ?? []).toSorted((a, b) => b.id - a.id);
  }
  const clear = () => setList([]);

  return { downloads, hasActive, setList, clear };
});

export const sizeText = (bytes?: number) => formatSize(bytes, { decimals: { MB: 2, GB: 2 }, largest: 'GB' });

export const percentage = ({ received, total }: BrowserDownloadRecord) =>
  total > 0 ? Math.min(100, Math.round((received / total) * 100)) : 0;

export function progressText(download: BrowserDownloadRecord): string {
  const { received, total, state } = download;
  // A total of 0 means unknown, so the received bytes stand in for it.
  if (state === 'completed') return `${sizeText(total || received)} · 已完成`;
  if (state === 'cancelled') return '已取消';
  if (state === 'interrupted') return '下载失败';
  if (!total) return `${sizeText(received)} / 未知大小`;
  return `${sizeText(received)} / ${sizeText(total)}（${percentage(download)}%）`;
}
