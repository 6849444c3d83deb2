/*
 * Reads an exported conversation from text and throws an error with a readable message at the
 * first check that fails. An empty array passes as an empty conversation.
 */
import type { AiChatEntry } from './entries';

const MAX_IMPORT_COUNT = 10_000;

const isEntry = (value: unknown): value is AiChatEntry => {
  if (typeof value !== 'object' || !value) return false;
  // Any truthy role will do, and the optional fields are not checked, so their readers must expect
  // other types there.
  const { role, content } = value as Partial<AiChatEntry>;
  return Boolean(role) && typeof content === 'string';
};

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('文件内容不是有效的 JSON');
  }
}

/** The entries of an exported conversation. */
export function parseConversation(text: string): AiChatEntry[] {
  const entries = parseJson(text);
  if (!Array.isArray(entries)) throw new Error('文件格式错误，应为数组');
  if (!entries.every(isEntry)) throw new Error('消息格式不合法');
  if (entries.length > MAX_IMPORT_COUNT) throw new Error(`消息数量超过限制（最多 ${MAX_IMPORT_COUNT} 条）`);
  return entries;
}
