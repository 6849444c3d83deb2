/*
 * Checks the text and tag kind of the storage figures, including missing values, a zero maximum
 * and trimmed decimals.
 */
import { expect, test } from 'vitest';
import { describeStorage } from './storage';

const MB = 1024 ** 2;

// 350 of 500 MB is exactly 0.7 and stays a success.
test.each([
  [undefined, '0 B / 500 MB', 'success'],
  [{ used: 350 * MB, max: 0 }, '350 MB / 500 MB', 'success'],
  [{ used: 450 * MB }, '450 MB / 500 MB', 'warning'],
  [{ used: 1536, max: 1600 }, '1.5 KB / 1.56 KB', 'danger'],
])('the storage %j reads %s', (storage, text, kind) => {
  expect(describeStorage(storage)).toEqual({ text, kind });
});
