/*
 * Checks which port texts give a choice; ranges, stray spaces and non-strings give none.
 */
import { expect, test } from 'vitest';
import { parsePort } from './ports';

// The protocol is not part of the key, and `0080` keeps its zeros in the key but not in the
// numbers.
test.each([
  ['0.0.0.0:8080->80/tcp', { key: '8080->80', isPublished: true, hostPort: 8080, containerPort: 80 }],
  ['[::]:8080->80/udp', { key: '8080->80', isPublished: true, hostPort: 8080, containerPort: 80 }],
  ['0080/tcp', { key: '0080', isPublished: false, hostPort: 80, containerPort: 80 }],
  ['0.0.0.0:8000-8010->8000-8010/tcp', undefined],
  ['8080->80/tcp', undefined],
  ['80/tcp ', undefined],
  ['80', undefined],
  [80, undefined],
])('the port text %j gives the choice %j', (text, choice) => {
  expect(parsePort(text)).toEqual(choice);
});
