/*
 * Checks how typed back-end addresses are split into scheme, host and port, put together again and
 * refused when invalid. Most cases change an address object in place through the two change
 * handlers, as a form would, and then compare the composed URL or the port.
 */
import { expect, test } from 'vitest';
import {
  checkBackend,
  composeBackendURL,
  onHostChange,
  onSchemeChange,
  parseBackendURL,
  withASCIIHost,
} from './address';

// Port 81 is neither standard nor given, so it counts as chosen and stays unless the typed text
// names a port. The last host cannot be converted and is left as typed.
test.each([
  ['https://例子.测试', 'https://xn--fsqu00a.xn--0zwm56d:81'],
  ['例子.测试', 'http://xn--fsqu00a.xn--0zwm56d:81'],
  ['http://127.0.0.1:3000/', 'http://127.0.0.1:3000'],
  ['127.0.0.1/', 'http://127.0.0.1:81'],
  ['fd00::1', 'http://[fd00::1]:81'],
  ['192.168.1.100:8080', 'http://192.168.1.100:8080'],
  ['app:8080/v1', 'http://app:8080/v1'],
  ['[fd00::1]:8080', 'http://[fd00::1]:8080'],
  ['fd00:0:0:0:0:0:0:1', 'http://[fd00:0:0:0:0:0:0:1]:81'],
  ['例子 测试', 'http://例子 测试:81'],
])('with port 81, the typed host %s leads to %s', (host, backend) => {
  const address = { scheme: 'http', host, port: 81 };
  onHostChange(address);
  expect(composeBackendURL(address)).toBe(backend);
});

test.each<[steps: (string | number)[], port: number]>([
  [['http://app'], 80],
  [['https://app'], 443],
  [['https://app', 'http'], 80],
  [['app', 'https'], 443],
  [[3000, 'http://app'], 3000],
  [[3000, 'https', 'http://app'], 3000],
  [['https://app', 3000, 'https://other', 'http'], 3000],
  [['http://app:8080', 'https://other'], 443],
  [['http://app:8080', 'app', 'https'], 8080],
  [['http://app:8080', 3000, 'http://other'], 3000],
])('after %j, the port is %d', (steps, port) => {
  const address = { scheme: 'http', host: '', port: 80 };
  for (const step of steps) {
    if (typeof step === 'number') address.port = step;
    else if (/^https?$/.test(step)) onSchemeChange(Object.assign(address, { scheme: step }));
    else onHostChange(Object.assign(address, { host: step }));
  }
  expect(address.port).toBe(port);
});

test.each([
  ['https://api.test/', 'https://api.test:443'],
  ['10.0.0.2', 'http://10.0.0.2:3000'],
])('%s takes the place of a stored back end as %s', (typed, backend) => {
  // Port 3000 is the stored address's own, so a typed scheme resets it to 443, while a bare host
  // leaves it alone.
  const address = { ...parseBackendURL('http://10.0.0.1:3000'), host: typed };
  onHostChange(address);
  expect(composeBackendURL(address)).toBe(backend);
});

test.each([
  ['http://例子.测试:8080/', 'http://xn--fsqu00a.xn--0zwm56d:8080'],
  [' {env.APP}:80 ', '{env.APP}:80'],
])('%s is added to several back ends as %s', (typed, backend) => expect(withASCIIHost(typed)).toBe(backend));

test.each(['http://app:3000/v1', 'app:80/v1', 'https://app:80', 'http://app:443', 'a b'])(
  '%s is no back end',
  (address) => expect(() => checkBackend(address)).toThrow(`“${address}”`),
);

// Passes when checkBackend does not throw. Without a scheme even 443 is accepted, as there is
// nothing for it to contradict.
test.each(['{env.APP}:80', 'app:443', 'https://app', 'http://web.1:3000', 'http://[fd00::1]:3000'])(
  '%s is a back end',
  checkBackend,
);
