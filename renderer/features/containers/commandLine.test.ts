import { expect, test } from 'vitest';
import { joinCommand, splitCommand } from './commandLine';

test.each([
  [' \t ', []],
  [' npm \t start\n--silent\u3000x ', ['npm', 'start', '--silent', 'x']],
  ['sh -c "npm i && npm start"', ['sh', '-c', 'npm i && npm start']],
  [`--save "" ''`, ['--save', '', '']],
  [`A="b c"'d e'f`, ['A=b cd ef']],
  ['"\\" \\\\ \\$ \\` \\d"', ['" \\ $ ` \\d']],
  [`'a\\' C:\\srv\\ "it's"`, ['a\\', 'C:\\srv\\', "it's"]],
  [`echo "never closed \\`, ['echo', 'never closed \\']],
  [`echo 'never "closed`, ['echo', 'never "closed']],
])('%j is split into its words', (line, words) => {
  expect(splitCommand(line)).toEqual(words);
});

test.each([
  [['tail', '-f', '$HOME/a\\b'], 'tail -f $HOME/a\\b'],
  [['sh', '-c', 'npm i && npm start', ''], 'sh -c "npm i && npm start" ""'],
  [['echo', '{"a": 1}'], `echo '{"a": 1}'`],
  ['already  a "line"', 'already  a "line"'],
  [null, ''],
])('%j is joined with no more quotes than it needs', (command, line) => {
  expect(joinCommand(command)).toBe(line);
});

test('splitting gives back exactly the words that were joined', () => {
  const signs = ['', 'a', ' ', '\n', '"', "'", '\\', '$', '`'];
  const words = signs.flatMap((a) => signs.flatMap((b) => signs.map((c) => a + b + c)));
  for (const word of words) expect(splitCommand(joinCommand([word, 'x', word]))).toEqual([word, 'x', word]);
});
