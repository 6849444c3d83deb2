/*
 * Drives the real client of `./agent` against two mocked channels, so each test chooses the reply
 * and checks the data or the error that a caller gets. A reply is queued just before the call that
 * consumes it, and `raw` turns it into a body that `open` then judges. The mocks are shared by the
 * tests, so a reply left unconsumed would answer a later call.
 */
import { expect, test, vi } from 'vitest';
import { reactive } from 'vue';
import { stubApi } from '@test/stub-api';
import { agent, l2, replyBehind } from './agent';
import { isLegacyAgentResponse } from './useAgentCompat';

const transportHttp = vi.fn();
const l2Http = vi.fn();
stubApi({ transportHttp, l2Http });

/**
 * The body is the parsed value, as `open` expects it; `answerInText` puts it into `json` instead,
 * which `raw` must parse first.
 */
const answer = (status: number, body: unknown) => ({ status, headers: {}, body });
/** As a long reply arrives. */
const answerInText = (json: string) => ({ ...answer(200, undefined), json });
/**
 * A string body is no envelope, so `open` finds neither `success` nor a message in it.
 */
const plainText = btoa('404 page not found');

// An envelope with `success: true` cannot save a status of 500, nor can status 200 save `success:
// false`. `<html>` fails while `raw` parses it, so `open` never sees that reply.
test('a reply counts by its status, then by its envelope, and a failure speaks to the operator', async () => {
  const ask = { failed: '读取失败', legacy: '被控版本较低' };
  const cases: [reply: object, ignoreErrorBody: boolean, outcome: string][] = [
    [answer(200, { success: true, data: 'data' }), false, 'data'],
    [answerInText('{"success":true,"data":"data"}'), false, 'data'],
    [answerInText('<html>'), false, '应答不是有效的 JSON'],
    [answer(201, { success: true, data: 'data' }), false, 'data'],
    [answer(200, { success: false, message: '容器不存在' }), false, '容器不存在'],
    [answer(200, { success: false, error: '文件不存在' }), false, '文件不存在'],
    [answer(500, { success: true, data: 'data' }), false, '读取失败'],
    [answer(500, { success: false, message: '磁盘已满' }), false, '磁盘已满'],
    [answer(500, { success: false, message: '磁盘已满' }), true, '读取失败'],
    [answer(200, null), false, '读取失败'],
    [answer(404, plainText), false, '被控版本较低'],
    [answer(404, { success: false }), false, '读取失败'],
    [answer(502, plainText), false, '读取失败'],
  ];
  for (const [reply, ignoreErrorBody, outcome] of cases) {
    transportHttp.mockResolvedValueOnce(reply);
    // Success gives the data and failure the message, so one string covers both outcomes.
    const said = await agent('5')
      .get<string>('/x', { ...ask, ignoreErrorBody })
      .catch((failure: Error) => failure.message);
    // The reply labels the assertion, since all cases share one test.
    expect(said, JSON.stringify(reply)).toBe(outcome);
  }
});

// Without `statusOnly`, the first reply would fail for want of `success: true`; with it, only an
// explicit `false` counts against a good status.
test('where the status decides, a reply needs no verdict, but one that refuses still fails', async () => {
  transportHttp.mockResolvedValueOnce(answer(200, { data: 'data' }));
  expect(await agent(5).get('/x', { statusOnly: true })).toBe('data');
  transportHttp.mockResolvedValueOnce(answer(200, { success: false, message: '白名单已满' }));
  await expect(agent(5).get('/x', { statusOnly: true })).rejects.toThrow('白名单已满');
});

test('a caller can prefer the error field, and name the status where a reply has no message', async () => {
  const options = { preferError: true, refused: (status: number) => `失败 HTTP ${status}` };
  transportHttp.mockResolvedValueOnce(answer(200, { success: false, message: '失败', error: '没有权限' }));
  await expect(agent(5).get('/x', options)).rejects.toThrow('没有权限');
  // The string body leaves no message or error, so `refused` is called with 502 and supplies the
  // text.
  transportHttp.mockResolvedValueOnce(answer(502, plainText));
  await expect(agent(5).get('/x', options)).rejects.toThrow('失败 HTTP 502');
});

// Both failures carry a `cause`: `open` attaches the reply, `raw` the error that was caught. The
// latter has no `status`, so `replyBehind` returns undefined.
test('the reply behind a failure stays reachable; a call without a reply gives its own reason', async () => {
  transportHttp.mockResolvedValueOnce(answer(405, plainText));
  const refused: unknown = await agent(5)
    .delete('/x')
    .catch((failure) => failure);
  expect(isLegacyAgentResponse(replyBehind(refused))).toBe(true);

  transportHttp.mockRejectedValueOnce(
    new Error("Error invoking remote method 'transport:http': Error: 请求节点 5 超时"),
  );
  const unreached: unknown = await agent(5)
    .get('/x', '读取失败')
    .catch((failure) => failure);
  expect(unreached).toHaveProperty('message', '请求节点 5 超时');
  expect(replyBehind(unreached)).toBeUndefined();
});

test('a form crosses the bridge as the JSON of what it holds', async () => {
  transportHttp.mockResolvedValueOnce(answer(200, { success: true }));
  await agent('12').post('/containers', reactive({ ports: [80] }), { timeout: 9000 });
  // The node's text id has become a number. The mock still holds calls of earlier tests, hence the
  // check of the last one.
  expect(transportHttp).toHaveBeenLastCalledWith(
    12,
    expect.objectContaining({ method: 'POST', path: '/containers', body: '{"ports":[80]}', timeout: 9000 }),
  );
});

test('the L2 master counts only with status 200', async () => {
  // This reply stays for both calls: 202 fails the default check despite its envelope, then passes
  // `status < 300`.
  l2Http.mockResolvedValue(answer(202, { success: true, data: 1 }));
  await expect(l2().get('/x', '读取失败')).rejects.toThrow('读取失败');
  await expect(l2((status) => status < 300).get('/x')).resolves.toBe(1);
});
