export interface MessagePart {
  kind: 'text' | 'thinking';
  text: string;
}

/** How models mark their thinking: between tags, or as a code block of its own language. */
const THINKING = /<think>(.*?)<\/think>|```(?:think|reasoning)\s*\n(.*?)```/gs;

const END = '</think>';
/** A tag, or code, in which tags are text like any other. The answer may still grow, and the code's end be missing. */
const TAG_OR_CODE = new RegExp(
  [
    /<\/?think>/,
    /^[ \t>]*(?<fence>`{3,})[^`\n]*$[^]*?^[ \t>]*\k<fence>/,
    // Thoughts may leave a block open: it ends before a tag at the end of a line.
    /^[ \t>]*`{3,}[^`\n]*$[^]*?(?=<\/think>\n|(?![^]))/,
    /(?<ticks>`{1,3}).+?(?:\k<ticks>|(?![^]))/,
  ]
    .map(({ source }) => source)
    .join('|'),
  'gm',
);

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
