import type { AiChatMessage } from '@bridge/ai';
import { isPlainObject } from '../core/checks';
import { parseJson } from '../core/json';
import { NO_TOOLS_PROMPT } from './prompts';
import type { ContentPart, Exchange, RequestMessage, SaidMessage } from './protocol';
import type { RequestForm } from './request-form';

type Content = SaidMessage['content'];

function buildMessageContent({ content, image }: AiChatMessage): string | ContentPart[] {
  if (!image) return content;
  if (!image.startsWith('data:image/')) throw new Error('不支持的图片格式，要求 data URL');
  const picture: ContentPart = { type: 'image_url', image_url: { url: image } };
  return content ? [{ type: 'text', text: content }, picture] : [picture];
}

/** Answers that were stopped before they began are left out: many endpoints refuse an empty message. */
const isSaid = ({ role, content, image }: AiChatMessage) =>
  role === 'user' || Boolean(content.trim() || image);

/** What operator and model have said; the question is the last. */
export const saidMessages = (messages: AiChatMessage[]): SaidMessage[] =>
  messages.filter(isSaid).map((message) => ({
    role: message.role,
    content: buildMessageContent(message),
    reasoning_content: message.thoughts,
  }));

const partsOf = (content: Content): ContentPart[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : (content ?? []);

const joined = (one: Content, other: Content): Content =>
  typeof one === 'string' && typeof other === 'string'
    ? `${one}\n\n${other}`
    : [...partsOf(one), ...partsOf(other)];

/** Some models want the roles to alternate, and the operator to begin. */
function inTurns(messages: SaidMessage[]): SaidMessage[] {
  const turns: SaidMessage[] = [];
  for (const message of messages) {
    const last = turns.at(-1);
    if (last?.role === message.role)
      turns[turns.length - 1] = { ...last, ...message, content: joined(last.content, message.content) };
    else if (last || message.role === 'user') turns.push(message);
  }
  return turns;
}

/** The conversation in the form that the endpoint takes; `lookedUp` is what its tools have answered so far. */
export function requestMessages(
  systemPrompt: string,
  said: SaidMessage[],
  lookedUp: RequestMessage[],
  { tools, thoughts, history }: RequestForm,
): RequestMessage[] {
  const earlier = Math.floor((said.length - 1) * history);
  const messages: RequestMessage[] = [
    { role: 'system', content: tools ? systemPrompt : `${systemPrompt}\n\n${NO_TOOLS_PROMPT}` },
    ...inTurns(said.slice(-1 - earlier)),
    ...lookedUp,
  ];
  const goBack = thoughts === 'sent' || thoughts === 'wanted';
  return messages.map((message) =>
    message.role === 'assistant'
      ? // Answers of other models have none, and an empty text is refused.
        { ...message, reasoning_content: goBack ? message.reasoning_content || ' ' : undefined }
      : message,
  );
}

/** Many endpoints parse the arguments that go back; a call without any often comes with an empty text. */
const objectText = (text: string) => (isPlainObject(parseJson(text)) ? text : '{}');

/** Repeats to the model which tools it asked for; their results follow. */
export const toolRequestMessage = ({ content, thoughts, details, toolCalls }: Exchange): RequestMessage => ({
  role: 'assistant',
  content: content || null,
  reasoning_content: thoughts,
  reasoning_details: details,
  tool_calls: toolCalls.map(({ id, extra_content, ...called }) => ({
    id,
    type: 'function',
    function: { ...called, arguments: objectText(called.arguments) },
    extra_content,
  })),
});
