import { toast } from './feedback';

export interface CopyTexts {
  copied?: string;
  failed?: string;
  /** The warning when there is nothing to copy; an empty text shows none. */
  empty?: string;
}

/** Puts a text on the system's clipboard and shows a toast. A single text is the one for success. */
export async function copyText(text: string, texts: string | CopyTexts = {}): Promise<void> {
  const {
    copied = '复制成功',
    failed = '复制失败',
    empty = '内容为空',
  }: CopyTexts = typeof texts === 'string' ? { copied: texts } : texts;
  if (!text) {
    if (empty) toast.warning(empty);
    return;
  }
  try {
    await navigator.clipboard.writeText(text);
    toast.success(copied);
  } catch {
    toast.error(failed);
  }
}
