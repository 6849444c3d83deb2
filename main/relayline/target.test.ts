import { expect, test } from 'vitest';
import { staysInForward } from './target';

test.each([
  '/',
  '/a/../b',
  '//a//..',
  '/..a/b..',
  '/a?next=../../..',
  '/group%2Fproject/files',
  '/%252e%252e/a',
])('%s stays', (target) => expect(staysInForward(target)).toBe(true));

test.each([
  '*',
  'http://node/containers',
  '/..',
  '/../80/a',
  '/a/./../../b',
  '///../a',
  '/%2e%2E/a',
  '/.%2e%2Fa',
  '/a%2fb%2fc/../../../containers',
  '/..\\..\\containers',
])('%s leaves', (target) => expect(staysInForward(target)).toBe(false));
