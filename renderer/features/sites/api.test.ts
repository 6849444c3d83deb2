/*
 * Saves single fields through `putField` on a node and on the edge, with one mock standing behind
 * both channels. Each row checks the error message or success, and the request that went out,
 * including its timeout.
 */
import { expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { putField } from './api';
import { edgeBackend, nodeBackend } from './backend';

const send = vi.fn();
// The node id is dropped here, so that both channels record the same single argument.
stubApi({ transportHttp: (_nodeId, options) => send(options), l2Http: send });
const BACKENDS = { node: nodeBackend(1), edge: edgeBackend };

test.each([
  ['node', 'port', 409, '与已有站点冲突（域名+端口+协议重复）', 10_000],
  ['node', 'enabled', 409, '保存失败', 10_000],
  ['node', 'enabled', 201, 'saved', 10_000],
  ['edge', 'spa', 409, '与已有站点冲突（域名重复）', 10_000],
  ['edge', 'https_enabled', 409, '保存失败', undefined],
  ['edge', 'routes', 201, 'saved', 10_000],
  ['edge', 'enabled', 201, '保存失败', undefined],
] as const)('%s: saving %s with the status %i ends in %s', async (place, field, status, outcome, timeout) => {
  // The edge saves `enabled` through the plain `l2()` client, which refuses a 201 even though the
  // body says success.
  send.mockResolvedValue({ status, body: { success: status < 300 } });
  const saving = putField(BACKENDS[place], 7, { field, value: true });
  expect(
    await saving.then(
      () => 'saved',
      (error: Error) => error.message,
    ),
  ).toBe(outcome);
  expect(send).toHaveBeenLastCalledWith({
    method: 'PUT',
    path: '/caddy/sites/7',
    body: `{"field":"${field}","value":true}`,
    timeout,
  });
});
