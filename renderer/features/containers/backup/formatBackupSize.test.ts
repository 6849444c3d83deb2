import { expect, test } from 'vitest';
import { formatBackupSize } from './formatBackupSize';

test.each([
  [undefined, '-'],
  [0, '0 B'],
  [1024 ** 2 - 1, '1024.0 KB'],
  [1024 ** 2, '1.00 MB'],
  [2 * 1024 ** 4, '2048.00 GB'],
])('%s bytes read %s', (bytes, text) => expect(formatBackupSize(bytes)).toBe(text));
