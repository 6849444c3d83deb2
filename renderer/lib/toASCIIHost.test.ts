/*
 * Holds what is typed as a host against what is sent: toASCIIHost drops scheme, port and path,
 * toASCIIAddress keeps the port, and splitTypedAddress gives host and port apart, or undefined.
 * The last test covers the pattern that splits a typed list.
 */
import { expect, test } from 'vitest';
import { BETWEEN_NAMES, splitTypedAddress, toASCIIAddress, toASCIIHost } from './toASCIIHost';

// CAFE consists of hexadecimal digits alone, so it matches IPV6 and is returned before URL could
// put it in lower case.
test.each([
  [' 例子.测试 ', 'xn--fsqu00a.xn--0zwm56d'],
  ['Bücher.test', 'xn--bcher-kva.test'],
  ['Shop.TEST:8443', 'shop.test'],
  ['HTTPS://Shop.test/cart?next=http://other.test', 'shop.test'],
  ['*.Shop.test', '*.shop.test'],
  ['10.0.0.1', '10.0.0.1'],
  ['[2001:db8::1]', '[2001:db8::1]'],
  ['CAFE', 'CAFE'],
  ['shop.test/', 'shop.test'],
  ['fe80::1%eth0', 'fe80::1%eth0'],
  ['https://shop.test/a,b', 'shop.test'],
  ['', ''],
])('%j is sent as %j', (typed, host) => {
  expect(toASCIIHost(typed)).toBe(host);
});

// The last one, a%20b.test, passes refuseOthers and is turned down only because its name still
// holds a percent sign.
test.each([
  'shop.test/cart',
  'shop.test?a',
  'shop.test#top',
  'shop.test:80/cart',
  'shop.test\\cart',
  'shop.test www.shop.test',
  'shop.test、www.shop.test',
  'a%20b.test',
])('%s is no name and no address', (typed) => {
  expect(() => toASCIIHost(typed)).toThrow(`“${typed}”不是有效的域名或地址`);
  expect(() => toASCIIAddress(` ${typed} `)).toThrow(`“${typed}”不是有效的域名或地址`);
});

// The port pattern also cuts the full IPv6 address at its last colon; the front still matches
// IPV6, so both halves are joined again unchanged.
test.each([
  ['https://例子.测试:80/cart?a=1:2', 'xn--fsqu00a.xn--0zwm56d:80'],
  ['https://shop.test/cart', 'shop.test'],
  ['10.0.0.1:443', '10.0.0.1:443'],
  ['[2001:db8::1]:443', '[2001:db8::1]:443'],
  ['2001:db8::1', '2001:db8::1'],
  ['2001:db8:0:0:0:0:0:1', '2001:db8:0:0:0:0:0:1'],
  ['', ''],
])('%j is sent as %j, with its port', (typed, address) => {
  expect(toASCIIAddress(typed)).toBe(address);
});

test.each([
  ['1.2.3.4:2222', { host: '1.2.3.4', port: 2222 }],
  ['ssh://root@例子.测试:22/', { host: 'xn--fsqu00a.xn--0zwm56d', port: 22 }],
  ['[::1]:2222', { host: '::1', port: 2222 }],
  ['2001:db8:0:0:0:0:0:1', undefined],
  ['1.2.3.4', undefined],
  ['a:22/b', undefined],
])('%j goes into the boxes for host and port as %j', (typed, parts) => {
  expect(splitTypedAddress(typed)).toEqual(parts);
});

test('a list is taken apart, but not the path or query of a pasted address in it', () => {
  const typed =
    'a.test,b.test、https://c.test/?ids=1,2;3,http://d.test/#/； e.test https://f.test/login;id=3F,2，g.test,https://h.test/x,http://i.test/,j.test';
  expect(typed.split(BETWEEN_NAMES)).toEqual([
    'a.test',
    'b.test',
    'https://c.test/?ids=1,2;3',
    'http://d.test/#/',
    'e.test',
    'https://f.test/login;id=3F,2',
    'g.test',
    'https://h.test/x',
    'http://i.test/',
    'j.test',
  ]);
});
