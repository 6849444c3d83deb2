/*
 * Checks what a page sends for a chat and rebuilds the messages from their known fields. The first
 * violation throws, with a text for the operator.
 */
import type { AiChatMessage } from '@bridge/ai';
import { membersOf, positiveInt } from '../core/checks';

const MAX_MESSAGES_COUNT = 20;
/**
 * Compared with a string's length, so it counts UTF-16 units, not bytes.
 */
const MAX_MESSAGE_CONTENT = 10 * 1024 * 1024;

function checkMessage(value: unknown): AiChatMessage {
  if (typeof value !== 'object' || !value) throw new Error('消息格式不合法');
  const { role, content, image, thoughts } = membersOf(value);
  if (role !== 'user' && role !== 'assistant') throw new Error('消息角色不合法');
  if (typeof content !== 'string') throw new Error('消息内容必须为字符串');
  if (content.length > MAX_MESSAGE_CONTENT) throw new Error('单条消息内容过大');
  if (image !== undefined && typeof image !== 'string') throw new Error('消息图片格式不合法');
  if (thoughts !== undefined && typeof thoughts !== 'string') throw new Error('消息格式不合法');
  // Any property beyond these four is dropped here.
  return { role, content, image, thoughts };
}

export function checkChat(value: unknown) {
  const { credentialId, messages, scenarioKey } = membersOf(value);
  const id = positiveInt(credentialId, '参数 credentialId 无效');
  // An empty list is refused like a missing one; 20 messages pass, 21 do not.
  if (!Array.isArray(messages) || !messages.length) throw new Error('缺少参数 messages');
  if (messages.length > MAX_MESSAGES_COUNT)
    throw new Error(`对话消息数量超过限制（最多 ${MAX_MESSAGES_COUNT} 条）`);
  return { credentialId: id, messages: messages.map(checkMessage), scenarioKey };
}
