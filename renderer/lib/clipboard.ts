import { toast } from './feedback';

export interface CopyTexts {
  copied?: string;
  failed?: string;
  /** The warning when there is nothing to copy; an empty text shows none. */
  empty?: string;
}

/** The older way, which needs no permission. */
function copyThroughField(text: string): boolean {
  const focused = document.activeElement;
  const field = Object.assign(document.createElement('textarea'), { value: text, readOnly: true });
  field.style.cssText = 'position: fixed; top: 0; opacity: 0';
  // An open dialog takes the focus back from anything outside it.
  (focused?.closest('.el-dialog, .el-drawer') ?? document.body).append(field);
  try {
    field.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus();
  }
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
    if (copyThroughField(text)) toast.success(copied);
    else toast.error(failed);
  }
}
