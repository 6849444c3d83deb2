/*
 * Checks how a message is split into thoughts and answer, for closed, unopened and unfinished
 * marks and for tags that are only quoted in code.
 */
import { expect, test } from 'vitest';
import { splitParts } from './messageParts';

const FENCE = '```';

// Thoughts stand in parentheses in the expected parts. Blank parts are dropped, but a message with
// nothing else in it, such as an empty pair of tags, is shown as it is.
test.each([
  ['前<think>一</think>中<think>\n二\n</think>\n \n后', ['前', '(一)', '中', '(\n二\n)', '\n \n后']],
  [
    `<think>先看\n${FENCE}bash\nls\n${FENCE}\n再想</think>好`,
    [`(先看\n${FENCE}bash\nls\n${FENCE}\n再想)`, '好'],
  ],
  [`${FENCE}reasoning \n一\n${FENCE}\n好`, ['(一\n)', '\n好']],
  [`${FENCE}thinkpad\n一\n${FENCE}`, [`${FENCE}thinkpad\n一\n${FENCE}`]],
  [
    `用户问 \`</think>\`。\n${FENCE}\n</think>\n${FENCE}\n</think>\n\n好<think>二</think>。`,
    [`(用户问 \`</think>\`。\n${FENCE}\n</think>\n${FENCE}\n)`, '\n\n好', '(二)', '。'],
  ],
  ['</think>\n好', ['\n好']],
  [
    `命令写在 ${FENCE}bash 里</think>\n${FENCE}bash\nls\n${FENCE}`,
    [`(命令写在 ${FENCE}bash 里)`, `\n${FENCE}bash\nls\n${FENCE}`],
  ],
  ['标签 `</think>` 和 ``</think>`` 结束思考', ['标签 `</think>` 和 ``</think>`` 结束思考']],
  [`模板：\n${FENCE}\n</think>\n${FENCE}`, [`模板：\n${FENCE}\n</think>\n${FENCE}`]],
  [`先试试\n${FENCE}bash\nls\n</think>\n\n好`, [`(先试试\n${FENCE}bash\nls\n)`, '\n\n好']],
  ['<think>一</think>好</think>', ['(一)', '好</think>']],
  ['<think>还没想完', ['<think>还没想完']],
  ['<think> \n</think>', ['<think> \n</think>']],
  [' \n', []],
])('thinking is told from the answer: %j', (content, parts) => {
  expect(splitParts(content).map(({ kind, text }) => (kind === 'thinking' ? `(${text})` : text))).toEqual(
    parts,
  );
});

test('an answer about the tag is not taken for thoughts while it grows', () => {
  const answer = `模板去掉思考：\n${FENCE}jinja\n{{ text.split('</think>')[-1] }}\n${FENCE}\n\`</think>\` 是结尾。`;
  // Every beginning of the answer must stay one text. While the block is open, its tag is not at
  // the end of a line, so the code is taken to run on to the end.
  for (let length = 1; length <= answer.length; length++)
    expect(splitParts(answer.slice(0, length))).toEqual([{ kind: 'text', text: answer.slice(0, length) }]);
});
