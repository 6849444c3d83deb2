/*
 * Checks which failures keep their own reason and which give way to the fallback; an error's name
 * counts as a fault only directly behind the bridge's prefix.
 */
import { expect, test, vi } from 'vitest';
import { cleanIpcError } from './feedback';

const bridged = (text: string) => new Error(`Error invoking remote method 'node:add': ${text}`);

test.each([
  [new Error('容器不存在'), '容器不存在'],
  [new Error('SyntaxError: line 3'), 'SyntaxError: line 3'],
  [bridged('Error: SyntaxError: line 3'), 'SyntaxError: line 3'],
  [bridged('Error: no such container'), 'no such container'],
  [bridged('AccessDenied: Access Denied'), 'AccessDenied: Access Denied'],
  [bridged('Error'), '新增失败'],
  [bridged('TypeError: Invalid character in header content'), '新增失败'],
  [new SyntaxError("Unexpected token '<'"), '新增失败'],
])('%s is told as %s', (error, shown) => {
  // Faults are also logged through `console.error`, which would clutter the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(cleanIpcError(error, '新增失败')).toBe(shown);
});
