/*
 * Compares totp with known codes at fixed times.
 */
import { expect, test } from 'vitest';
import { totp } from './totp';

/** The key of the examples in RFC 6238. */
const SECRET = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';

// Second 59 lies in step 1, as 59000 / 30000 is rounded down.
test.each([
  [SECRET, 59, '287082'],
  [SECRET, 1234567890, '005924'],
  [SECRET, 20000000000, '353130'],
  ['gezd gnbv-gy3t qojq gezd gnbv gy3t qojq 7==', 59, '287082'],
])('the code of %s at second %d is %s', (secret, second, code) => {
  expect(totp(secret, second * 1000)).toBe(code);
});
