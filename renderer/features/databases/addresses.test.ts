import { expect, test } from 'vitest';
import { connectionAddresses } from './addresses';

const bound = (hostPort: string, hostIp = '') => [{ hostIp, hostPort }];

test.each([
  [{ '3306/tcp': bound('3307') }, '127.0.0.1:3307'],
  [{ 3306: bound('3306', '0.0.0.0') }, '0.0.0.0:3306'],
  [{ '33060/tcp': bound('33060'), '3306/tcp': null }, ''],
  [{ '3306/tcp': bound(''), '3306/udp': bound('3308') }, '127.0.0.1:3308'],
])('the ports %j give the host address "%s"', (ports, address) => {
  expect(connectionAddresses('mysql8', '3306', { ports }).onHost).toBe(address);
});
