/*
 * Copies a prompt that sends an outside assistant to the documentation's index, or warns when no
 * documentation address is set.
 */
import { copyText } from '@/lib/clipboard';
import { toast } from '@/lib/feedback';
import { settings } from '@/lib/links';

/**
 * An empty base would make `new URL` throw while the module loads, so it stays an empty string,
 * which the copying tests for.
 */
const documentIndex = settings.documentationUrl
  ? new URL('/docs/ai/index.md', settings.documentationUrl).href
  : '';

/** Lets an assistant that knows nothing of the console answer from its documentation. */
const EXTERNAL_AI_GUIDE_PROMPT = [
  `我正在使用 Kivoran面板（一款服务器运维管理面板），官方托管的功能文档索引在：${documentIndex}`,
  '请先阅读该索引，再查找并阅读与我的问题相符的文档，依据文档回答；文档与你已有的知识不一致时，以文档为准。',
  '',
  '我的问题是：（请在这里描述你遇到的问题）',
].join('\n');

export async function copyExternalAiPrompt(): Promise<void> {
  if (!documentIndex) return toast.warning('尚未设置文档站的地址（documentationUrl）');
  await copyText(EXTERNAL_AI_GUIDE_PROMPT, '提示词已复制，粘贴给你的 AI 助手即可');
}
