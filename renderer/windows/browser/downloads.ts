import { defineStore } from 'pinia';
import { computed, ref } from 'vue';
import type { BrowserDownloadRecord } from '@bridge/window';

export const isActive = ({ state }: BrowserDownloadRecord) => state === 'progressing' || state === 'paused';

export const useBrowserDownloadStore = defineStore('browserDownload', () => {
  /** Newest first. */
  const downloads = ref<BrowserDownloadRecord[]>([]);
  const hasActive = computed(() => downloads.value.some(isActive));

  function setList(list?: BrowserDownloadRecord[] | null): void {
    downloads.value = (list ?? []).toSorted((a, b) => b.id - a.id);
  }
  const clear = () => setList([]);

  return { downloads, hasActive, setList, clear };
});

export function sizeText(bytes?: number): string {
  if (!bytes || bytes < 0) return '0 B';
  const units = ['B', 'KB', 'MB', 'GB'];
  const unit = Math.min(units.length - 1, Math.floor(Math.log2(bytes) / 10));
  return `${(bytes / 1024 ** unit).toFixed(unit < 2 ? 0 : 2)} ${units[unit]}`;
}

export const percentage = ({ received, total }: BrowserDownloadRecord) =>
  total > 0 ? Math.min(100, Math.round((received / total) * 100)) : 0;

export function progressText(download: BrowserDownloadRecord): string {
  const { received, total, state } = download;
  if (state === 'completed') return `${sizeText(total || received)} · 已完成`;
  if (state === 'cancelled') return '已取消';
  if (state === 'interrupted') return '下载失败';
  if (!total) return `${sizeText(received)} / 未知大小`;
  return `${sizeText(received)} / ${sizeText(total)}（${percentage(download)}%）`;
}
