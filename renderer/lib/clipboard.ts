import { toast } from './feedback';

/** Puts a text on the system's clipboard and says so. */
export async function copyText(text: string, copied = '复制成功'): Promise<void> {
  if (!text) return toast.warning('内容为空');
  try {
    await navigator.clipboard.writeText(text);
    toast.success(copied);
  } catch {
    toast.error('复制失败');
  }
}
