const MOST_LINES = 200;
/** Keeps a text with very long lines, or without any line break, from becoming one block. */
const MOST_CHARACTERS = 50_000;

export interface TextBlock {
  text: string;
  lines: number;
}

const isHighSurrogate = (code: number) => code >= 0xd800 && code <= 0xdbff;

/** The first block of a text that is no longer than a block may be. */
function firstBlock(text: string, isLast: boolean): TextBlock {
  let end = 0;
  let lines = 0;
  for (; lines < MOST_LINES; lines++) {
    const lineEnd = text.indexOf('\n', end);
    if (lineEnd === -1) break;
    end = lineEnd + 1;
  }
  if (isLast && lines < MOST_LINES) return { text, lines: end < text.length ? lines + 1 : lines };
  if (lines) return { text: text.slice(0, end), lines };
  return { text: isHighSurrogate(text.charCodeAt(text.length - 1)) ? text.slice(0, -1) : text, lines: 1 };
}

/** Cuts a text into pieces that join to the same text, at line ends wherever it can. */
export function splitIntoBlocks(text: string): TextBlock[] {
  const blocks: TextBlock[] = [];
  for (let start = 0; start < text.length;) {
    const end = start + MOST_CHARACTERS;
    const block = firstBlock(text.slice(start, end), end >= text.length);
    blocks.push(block);
    start += block.text.length;
  }
  return blocks;
}
