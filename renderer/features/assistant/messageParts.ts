export interface MessagePart {
  kind: 'text' | 'thinking';
  text: string;
}

/** How models mark their thinking: between tags, or as a code block of its own language. */
const THINKING = /<think>(.*?)<\/think>|```(?:think|reasoning)\s*\n(.*?)```/gs;

/** Tells a model's thinking from its answer. */
export function splitParts(content: string): MessagePart[] {
  const parts: MessagePart[] = [];
  const add = (kind: MessagePart['kind'], text: string) => text.trim() && parts.push({ kind, text });
  let end = 0;
  for (const block of content.matchAll(THINKING)) {
    add('text', content.slice(end, block.index));
    add('thinking', block[1] ?? block[2]!);
    end = block.index + block[0].length;
  }
  add('text', content.slice(end));
  if (!parts.length) add('text', content);
  return parts;
}
