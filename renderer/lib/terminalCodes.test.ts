/*
 * Runs strings that mix text with escape sequences through withoutTerminalCodes and compares what
 * is left, down to an escape that opens nothing.
 */
import { expect, test } from 'vitest';
import { withoutTerminalCodes } from './terminalCodes';

test.each([
  ['\x1b[1;32mINFO\x1b[0m admin: \x1b[38;5;208ms3cret\x1b[m', 'INFO admin: s3cret'],
  ['\x1b[?25l\x1b[2K50%\x1b(B\x1b[m', '50%'],
  ['\x1b]8;;https://a.test\x07link\x1b]8;;\x1b\\', 'link'],
  ['[32m] is text, as is a lone \x1b', '[32m] is text, as is a lone \x1b'],
])('%j reads %j', (output, text) => expect(withoutTerminalCodes(output)).toBe(text));
