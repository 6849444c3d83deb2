import { expect, test } from 'vitest';
import { opensAgentPort, validatePort, validateSource } from './checks';

test.each([
  [undefined, ['1', '65535', ' 8000:9000 ', '8000 : 9000', '9000:8000']],
  ['请输入端口', ['', '  ']],
  ['端口必须为 1-65535 的整数', ['0', '65536', '80.5', '0x50', '1e3', '80,443']],
  ['范围格式错误，应为 起始:结束', ['1:2:3']],
  ['端口范围必须在 1-65535', ['8000:', ':80', '0:80', '80:65536', '0x50:90']],
])('ports that give %s', (message, texts) => {
  for (const text of texts) expect(validatePort(text), text).toBe(message);
});

test.each([
  [undefined, [' 192.168.1.100 ', '0.0.0.0', '10.0.0.0/8', 'office/99']],
  ['请输入 IPv4 地址或 CIDR', [' ']],
  ['仅支持 IPv4，请使用"全部 IP"模式覆盖 IPv6', ['::1', 'fd00::/8']],
  ['CIDR 格式错误，如 10.0.0.0/8', ['/8', '10.0.0.0/x', '10.0.0.0/', '10.0.0.0/8/8']],
  ['IPv4 格式错误，如 192.168.1.100', ['1.2.3', '1.2.3.256', '1..2.3', '0x1.2.3.4']],
])('sources that give %s', (message, texts) => {
  for (const text of texts) expect(validateSource(text), text).toBe(message);
});

test.each([
  ['192.0.2.7', true, { port: 3008 }],
  ['192.0.2.7', true, { port: '3000:3010', source: '10.0.0.0/8' }],
  ['192.0.2.7', false, { port: '3008', family: 'ipv6' }],
  ['192.0.2.7', false, { port: '3008', proto: 'udp' }],
  ['192.0.2.7', false, { port: '300:3007' }],
  ['2001:db8::7', false, { port: '3008' }],
  ['2001:db8::7', true, { port: '3008', family: 'ipv6' }],
  ['node.example.com', true, { port: '3008', family: 'ipv6' }],
])('a node at %s is reached through the port of a rule: %s', (host, isReached, rule) => {
  expect(opensAgentPort({ proto: 'tcp', ...rule }, { host, port: '3008' })).toBe(isReached);
});
