/*
 * Sends the backupUpdateS3 request as a window would and looks at both ends: the reply the window
 * gets and the call that arrives at node 7 of a fleet running in this process. The fleet is
 * started once for all tests, while mode, certificate, recorded calls, faults and the error log
 * are reset before each. The secret 'hush' serves as a tracer that must reach the node but neither
 * the reply nor the log.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startFleet } from '../../test/peers/fleet/in-process';
import type { FleetPeer } from '../../test/peers/fleet/peer';
import { request } from '../../test/request';
import { addCredential } from '../../test/transfers';
import { getClientCert } from '../certificate/authority';
import { logger } from '../core/logger';
import { setMode } from '../core/sync-mode';
import { registerBackupIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));
// With spy the module keeps its real functions, yet getClientCert can be given another answer
// below.
vi.mock('../certificate/authority', { spy: true });

const S3 = { endpoint: 'https://s3.example.com', accessKeyId: 'key', secretAccessKey: 'hush', bucket: 'b' };
const logError = vi.spyOn(logger, 'error');

let fleet: Awaited<ReturnType<typeof startFleet>>;
let node: FleetPeer;
beforeAll(async () => {
  fleet = await startFleet();
  node = await fleet.startNode(7);
  registerBackupIpc();
});
afterAll(() => fleet.stop());
beforeEach(() => {
  // The fleet's identity is a replica's, which this request refuses.
  setMode('standalone');
  vi.mocked(getClientCert).mockResolvedValue(fleet.identity);
  // Emptied in place, so that the node goes on recording into the same array.
  node.calls.length = 0;
  node.faults.clear();
  logError.mockClear();
});

/**
 * The arguments are unknown because the handler must cope with whatever a window sends. Node 7 is
 * the one that is running.
 */
const handOver = (credentialId: unknown, nodeId: unknown = 7) =>
  request('backupUpdateS3', { nodeId, credentialId });

test('the node gets the settings and nothing else of the credential, the window no secret', async () => {
  const credentialId = addCredential('s3', { ...S3, forcePathStyle: 1, note: 'private' });
  // Both ids go in as text. The node receives credentialId as a number and nodeId as text again,
  // the missing region as '' and forcePathStyle 1 as true; the note stays behind.
  const reply = await handOver(String(credentialId), '7');
  expect(reply).toMatchObject({ status: 200, body: { success: true } });
  expect(JSON.stringify(reply)).not.toContain('hush');
  expect(node.calls).toMatchObject([{ method: 'PUT', path: '/backup/s3' }]);
  expect(node.calls[0]!.body).toEqual({
    credentialId,
    nodeId: '7',
    s3: { ...S3, region: '', forcePathStyle: true },
  });
});

// The cases are functions so that they run inside the test, after the reset. Some carry a second
// mistake to fix the order of checks: 1.5 is reported before the missing credential, and the
// replica mode before any argument is looked at.
test.each([
  ['nodeId 必须为正整数', () => handOver(undefined, 1.5)],
  ['缺少参数 credentialId', () => handOver(undefined)],
  ['凭证不存在', () => handOver(999)],
  ['凭证类型不是 s3', () => handOver(addCredential('webdav', S3))],
  ['该凭证已被禁用', () => handOver(addCredential('s3', S3, 0))],
  ['副本端模式下不支持此操作，请在主端执行', () => (setMode('replica'), handOver(undefined))],
])('"%s" sends and logs nothing', async (message, ask) => {
  await expect(ask()).rejects.toThrow(message);
  expect(node.calls).toEqual([]);
  expect(logError).not.toHaveBeenCalled();
});

test('a refusal is passed on, and a broken connection is logged without the secret', async () => {
  // An empty credential is still sent, with empty settings. That the node answers 400 is a reply
  // like another: nothing is thrown or logged.
  expect(await handOver(addCredential('s3', {}))).toMatchObject({ status: 400, body: { success: false } });
  expect(logError).not.toHaveBeenCalled();

  // Set on '/backup', the fault also strikes the request to '/backup/s3'. Here no reply arrives,
  // so the request throws and one error is logged.
  node.faults.set('/backup', { cut: true });
  await expect(handOver(addCredential('s3', S3))).rejects.toThrow('请求节点 7 失败');
  expect(logError.mock.calls).toEqual([['备份', expect.stringMatching(/^更新被控 S3 配置失败 节点 7: /)]]);
  expect(String(logError.mock.calls)).not.toContain('hush');
});
