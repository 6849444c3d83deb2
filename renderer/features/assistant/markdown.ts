import MarkdownIt, { type Env, type Token } from 'markdown-it';
import readChineseEmphasis from 'markdown-it-cjk-friendly';
import { highlight } from './highlight';

const markdown = new MarkdownIt({
  html: false,
  breaks: true,
  linkify: true,
  highlight: (code, language): string => codeBlock(highlight(code, language) ?? escapeHtml(code)),
}).use(readChineseEmphasis);
const { escapeHtml } = markdown.utils;
const { rules } = markdown.renderer;
// An address to write to leads nowhere in the console.
markdown.linkify.set({ fuzzyEmail: false });

const codeBlock = (html: string) => `<pre class="hljs"><code>${html}</code></pre>`;
rules.code_block = (tokens, index) => codeBlock(escapeHtml(tokens[index]!.content));

/** Only a picture that is in the answer itself is drawn: an address could be anybody's. */
const drawImage = rules.image!;
rules.image = (tokens, index, options, env, renderer) => {
  const { attrs, content } = tokens[index]!;
  const source = String(new Map(attrs).get('src'));
  if (source.startsWith('data:')) return drawImage(tokens, index, options, env, renderer);
  return escapeHtml(content || source);
};

interface Block {
  html: string;
  /** Its first line, counted from 0. */
  line: number;
}

/** Paragraphs, lists, tables and so on, one after the other. */
function drawBlocks(text: string): Block[] {
  const env: Env = {};
  const blocks: Block[] = [];
  let begun: Token[] = [];
  for (const token of markdown.parse(text, env)) {
    begun.push(token);
    if (token.level > 0 || token.nesting > 0) continue;
    blocks.push({
      html: markdown.renderer.render(begun, markdown.options, env),
      line: begun[0]!.map?.[0] ?? 0,
    });
    begun = [];
  }
  return blocks;
}

function startOfLine(text: string, line: number): number {
  let start = 0;
  for (let passed = 0; passed < line; passed++) start = text.indexOf('\n', start) + 1;
  return start;
}

/** A line that gives links their address, which can stand anywhere before it: such a text is drawn as a whole. */
const REFERENCE = /^(?:[ \t>]|[-*+] |\d+[.)] )*\[[^\]\n]+\]:/m;

/** Blocks that stand together. */
const STRETCH = 20;

/** What is drawn for good: the text so far, its full stretches, and the blocks of the next one. */
const nothing = () => ({ text: '', hasReferences: false, full: [] as string[][], blocks: [] as string[] });

/**
 * Draws a text that grows, as the HTML of its blocks. What later words can no longer change is drawn once: everything
 * before a block whose first two lines are complete. The blocks come in stretches; a full one stays the same array.
 */
export function growingMarkdown() {
  let drawn = nothing();

  return function draw(content: string): string[][] {
    const text = content.includes('\r') ? content.replace(/\r\n?/g, '\n') : content;
    if (!text.startsWith(drawn.text)) drawn = nothing();
    if (drawn.hasReferences || REFERENCE.test(text.slice(drawn.text.length)))
      drawn = { ...nothing(), hasReferences: true };

    const rest = text.slice(drawn.text.length);
    const blocks = drawBlocks(rest);
    const lines = rest.split('\n').length;
    const settled = blocks.findLastIndex(({ line }) => line + 2 < lines);
    if (settled > 0) {
      drawn.text += rest.slice(0, startOfLine(rest, blocks[settled]!.line));
      drawn.blocks = [...drawn.blocks, ...blocks.splice(0, settled).map(({ html }) => html)];
    }
    while (drawn.blocks.length >= STRETCH) drawn.full.push(drawn.blocks.splice(0, STRETCH));
    return [...drawn.full, [...drawn.blocks, ...blocks.map(({ html }) => html)]];
  };
}
