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
const HAS_REFERENCES = /^(?:[ \t>]|[-*+] |\d+[.)] )*\[[^\]\n]+\]:/m;

/** Blocks that stand together. */
const STRETCH = 20;

/**
 * Draws a text that grows, as the HTML of its blocks. What later words can no longer change is drawn once: everything
 * before a block whose first two lines are complete. The blocks come in stretches; a full one stays the same array.
 */
export function growingMarkdown() {
  let drawn = '';
  let full: string[][] = [];
  let finished: string[] = [];

  return function draw(content: string): string[][] {
    const text = content.replace(/\r\n?/g, '\n');
    if (!text.startsWith(drawn) || HAS_REFERENCES.test(text)) {
      drawn = '';
      full = [];
      finished = [];
    }
    const rest = text.slice(drawn.length);
    const blocks = drawBlocks(rest);
    const newest = [...finished, ...blocks.map(({ html }) => html)];

    const lines = rest.split('\n').length;
    const settled = Math.max(
      0,
      blocks.findLastIndex(({ line }) => line + 2 < lines),
    );
    if (settled) drawn += rest.slice(0, startOfLine(rest, blocks[settled]!.line));
    finished = newest.splice(0, finished.length + settled);
    while (finished.length >= STRETCH) full.push(finished.splice(0, STRETCH));
    return [...full, [...finished, ...newest]];
  };
}
