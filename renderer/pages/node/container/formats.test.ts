import { expect, test } from 'vitest';
import {
  formatCommand,
  formatCpu,
  formatMemoryLimit,
  formatRestartPolicy,
  portRowsOf,
  shortCommand,
} from './formats';

test.each([
  [shortCommand('x'.repeat(28)), 'x'.repeat(28)],
  [shortCommand('x'.repeat(29)), `${'x'.repeat(28)}…`],
  [formatCpu(2e9), '2.0 核'],
  [formatCpu(0), '不限'],
  [formatMemoryLimit(0), '不限'],
  [formatRestartPolicy({ name: 'on-failure' }), 'on-failure（最多 0 次）'],
  [formatRestartPolicy(null), '-'],
  [formatCommand([]), '-'],
  [formatCommand('redis-server  --save'), 'redis-server  --save'],
])('a setting reads as it should (%#)', (text, expected) => expect(text).toBe(expected));

test('a port has one row for each binding, and none without', () => {
  const ports = { '53/udp': [{ hostPort: '53' }, { hostIp: '10.0.0.5' }], '443/tcp': null, '80/tcp': [] };
  expect(portRowsOf(ports)).toEqual([
    { containerPort: '53/udp', hostIp: '0.0.0.0', hostPort: '53' },
    { containerPort: '53/udp', hostIp: '10.0.0.5', hostPort: '' },
  ]);
});
