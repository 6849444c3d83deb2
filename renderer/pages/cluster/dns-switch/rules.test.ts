/*
 * Tries each input rule on texts that it must accept and texts that it must refuse.
 */
import { expect, test } from 'vitest';
import { addressProblem, isFallbackAddress, isHostLabel } from './rules';

test.each([
  [
    'a host label',
    isHostLabel,
    ['relay', 'R2', 'a'.repeat(63)],
    ['', 'relay-1', 'a.b', 'a_1', '中转', 'a'.repeat(64)],
  ],
  [
    'a fallback address',
    isFallbackAddress,
    ['0.0.0.0', '255.10.0.1'],
    ['256.1.1.1', '01.2.3.4', '1.2.3', '1..2.3'],
  ],
  [
    "a record's IPv4 address",
    (text: string) => !addressProblem('ipv4', text),
    [' 1.2.3.4 ', '999.999.999.999'],
    ['1.2.3', '1.2.3.4.5', '::1', ' '],
  ],
  ["a record's IPv6 address", (text: string) => !addressProblem('ipv6', text), ['2001:db8::1'], ['1.2.3.4']],
])('%s', (_name, isValid, valid, invalid) => {
  // Filtering both lists together exposes wrong refusals as well as wrong acceptances.
  expect([...valid, ...invalid].filter(isValid)).toEqual(valid);
});
