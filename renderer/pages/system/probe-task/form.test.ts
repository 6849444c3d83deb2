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
  ['tcp', '中文.com:443', 'xn--fiq228c.com:443'],
  ['tls_cert', 'https://example.com:8443/', 'example.com:8443'],
  ['dns', 'https://中文.com', 'xn--fiq228c.com'],
  ['http', ' https://中文.com/health ', 'https://中文.com/health'],
] as const)('a %s probe of %s is sent with the target %s', (type, target, sent) =>
  expect(definitionOf({ ...formOf(), type, target }).target).toBe(sent),
);

test.each([
  ['30', 30],
  ['0', 14],
  ['soon', 14],
])('a stored expectation of "%s" opens as %s days', (stored, days) =>
  expect(formOf({ type: 'tls_cert', expect: stored }).minimumDays).toBe(days),
);
