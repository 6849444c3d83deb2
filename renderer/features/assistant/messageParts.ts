export interface MessagePart {
  kind: 'text' | 'thinking';
  text: string;
}

/** How models mark their thinking: between tags, or as a code block of its own language. */
const THINKING = /<think>(.*?)<\/think>|```(?:think|reasoning)\s*\n(.*?)```/gs;

const END = '</think>';
/** A tag, or code, in which tags are text like any other. */
const TAG_OR_CODE = /<\/?think>|^[ \t>]*```[^]*?^[ \t>]*```|(``?).+?\1/gm;

/** Many servers send no tag before the thoughts, only the one behind them. */
function splitUnopened(content: string): [thoughts: string, rest: string] {
  // An answer of any length is split at every frame.
  if (content.includes(END))
    for (const { 0: found, index } of content.matchAll(TAG_OR_CODE)) {
      if (found === '<think>') break;
      if (found === END) return [content.slice(0, index), content.slice(index + END.length)];
    }
  return ['', content];
}

/** Tells a model's thinking from its answer. */
export function splitParts(content: string): MessagePart[] {
  const parts: MessagePart[] = [];
  const add = (kind: MessagePart['kind'], text: string) => text.trim() && parts.push({ kind, text });
  const [thoughts, rest] = splitUnopened(content);
  add('thinking', thoughts);
  let end = 0;
  for (const block of rest.matchAll(THINKING)) {
    add('text', rest.slice(end, block.index));
    add('thinking', block[1] ?? block[2]!);
    end = block.index + block[0].length;
  }
  add('text', rest.slice(end));
  if (!parts.length) add('text', content);
  return parts;
}
