/*
 * With three characters the limit is 255: 0 gives a, 255 is dropped, 254 gives c, and a second
 * draw turns 4 into b.
 */
import { expect, test, vi } from 'vitest';
import { generatePassword } from './password';

test('bytes that would favour a character are drawn again', () => {
  const bytes = [0, 255, 254, 4];
  vi.spyOn(crypto, 'getRandomValues').mockImplementation((array) =>
    Uint8Array.from(bytes.splice(0, array!.byteLength)),
  );
  expect(generatePassword(3, 'abc')).toBe('acb');
});
