/*
 * Runs isFromForeignPage on request headers: the first table must pass, the second must be
 * refused.
 */
import type { IncomingHttpHeaders } from 'node:http';
import { expect, test } from 'vitest';
import { isFromForeignPage } from './foreign-page';

test.each<[headers: IncomingHttpHeaders, sender?: string]>([
  [{}, 'HTTP/1.0'],
  [{ host: '' }, 'no authority'],
  [{ host: '127.0.0.1:8080' }],
  [{ host: '[::1]:8080' }],
  [{ host: '192.168.1.5:8080' }, 'through a proxy of the operator'],
  [{ host: 'LocalHost:8080' }],
  [{ host: 'shop.localhost' }],
  [{ host: 'localhost', origin: 'http://localhost:5173' }, 'a page under development'],
  [{ host: 'localhost', origin: 'https://[::1]' }],
  [{ host: '127.0.0.1', origin: 'null', 'sec-fetch-site': 'same-origin' }, 'a sandboxed frame'],
  [{ host: '127.0.0.1', origin: 'null' }, 'a local file'],
  [{ host: '127.0.0.1', origin: 'vscode-webview://abc' }, 'an application'],
])('what an operator sends from this machine passes: %j', (headers) => {
  expect(isFromForeignPage(headers)).toBe(false);
});

// Lookalikes must fail: localhost counts only as the last label, and only digits and dots may
// follow 127. in an origin.
test.each<IncomingHttpHeaders[]>([
  [{ host: 'rebound.example:8080' }],
  [{ host: 'localhost.example' }],
  [{ host: '127.0.0.1.example' }],
  [{ host: '127.0.0.1', origin: 'https://evil.example' }],
  [{ host: '127.0.0.1', origin: 'https://127.evil.example' }],
  [{ host: '127.0.0.1', origin: 'http://192.168.1.9' }],
  [{ host: '127.0.0.1', origin: 'null', 'sec-fetch-site': 'cross-site' }],
])('a page from elsewhere does not: %j', (headers) => {
  expect(isFromForeignPage(headers)).toBe(true);
});
