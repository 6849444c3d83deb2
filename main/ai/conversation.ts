import type { AiChatMessage } from '@bridge/ai';
import type { ContentPart, Exchange, RequestMessage } from './protocol';

function buildMessageContent({ content, image }: AiChatMessage): string | ContentPart[] {
  if (!image) return content;
  if (!image.startsWith('data:image/')) throw new Error('不支持的图片格式，要求 data URL');
  const picture: ContentPart = { type: 'image_url', image_url: { url: image } };
  return content ? [{ type: 'text', text: content }, picture] : [picture];
}

/** Answers that were stopped before they began are left out: many endpoints refuse an empty message. */
const isSaid = ({ role, content, image }: AiChatMessage) =>
  role === 'user' || Boolean(content.trim() || image);

/** The conversation as the endpoint reads it. */
export function requestMessages(systemPrompt: string, messages: AiChatMessage[]): RequestMessage[] {
  return [
    ...(systemPrompt ? [{ role: 'system' as const, content: systemPrompt }] : []),
    ...messages
      .filter(isSaid)
      .map((message) => ({ role: message.role, content: buildMessageContent(message) })),
  ];
}

/** Repeats to the model which tools it asked for; their results follow. */
export const toolRequestMessage = ({ content, toolCalls }: Exchange): RequestMessage => ({
  role: 'assistant',
  content: content || null,
  tool_calls: toolCalls.map(({ id, ...called }) => ({ id, type: 'function', function: called })),
});
