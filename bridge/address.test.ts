/*
 * Pins in one table when `splitAddress` separates a port: only after a bracketed host or one
 * without colons, so a bare IPv6 address stays whole.
 */
import { expect, test } from 'vitest';
import { splitAddress } from './address';

test.each([
  ['10.0.0.5:3008', { host: '10.0.0.5', port: '3008' }],
  ['[2001:db8::5]:3009', { host: '2001:db8::5', port: '3009' }],
  ['2001:db8::5', { host: '2001:db8::5', port: undefined }],
  ['node.example', { host: 'node.example', port: undefined }],
  // Without a host, a connection would go to this computer.
  [':22', { host: ':22', port: undefined }],
  ['[]:22', { host: '[]', port: '22' }],
])('%s has a host and a port', (address, parts) => expect(splitAddress(address)).toEqual(parts));
