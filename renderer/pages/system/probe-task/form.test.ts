import { expect, test } from 'vitest';
import { definitionOf, formOf, type ProbeForm } from './form';

test.each<[Partial<ProbeForm>, string]>([
  [{ type: 'http', expect: ' 204 ' }, '204'],
  [{ type: 'tls_cert', expect: '7', minimumDays: 30 }, '30'],
  [{ type: 'tls_cert', minimumDays: null }, '14'],
])('%j is sent with the expectation "%s"', (typed, expected) =>
  expect(definitionOf({ ...formOf(), ...typed }).expect).toBe(expected),
);

test.each([
  ['30', 30],
  ['0', 14],
  ['soon', 14],
])('a stored expectation of "%s" opens as %s days', (stored, days) =>
  expect(formOf({ type: 'tls_cert', expect: stored }).minimumDays).toBe(days),
);
