import { expect, test } from 'vitest';
import { validateNodeAddress } from './nodeAddress';

const FORMAT = { error: '地址格式不正确 (域名:端口 / IP:端口)' };
const PORT = { error: '端口必须是 1-65535' };

test.each([
  [' 10.0.0.5：3008 ', { value: '10.0.0.5:3008' }],
  ['node-1.example:03008', { value: 'node-1.example:03008' }],
  ['10.0.0.5:0', PORT],
  ['10.0.0.5:65536', PORT],
  ['10.0.0.5:123456', FORMAT],
  ['10.0.0.5', FORMAT],
  ['my_node:3008', FORMAT],
  ['[::1]:3008', FORMAT],
])('%s', (typed, outcome) => expect(validateNodeAddress(typed)).toEqual(outcome));
