/*
 * Drives the encryption requests from outside, as a page would, and watches the tasks they start.
 * The tests share one database and one task manager, so each begins with the encryption state that
 * the one before left behind, and their order matters.
 */
import { BrowserWindow } from 'electron';
import { beforeAll, expect, test, vi } from 'vitest';
import { listeningPage, request } from '../../test/request';
import { database } from '../core/database';
import { setKeypair } from '../sync/store';
import { taskManager } from '../task/manager';
import { registerSafeIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));
// A fixed identifier keeps the machine key independent of the computer that runs the tests.
vi.mock('../secrets/machine', () => ({ getMachineUUID: () => 'machine' }));
vi.mock('../certificate/key-pair', () => import('../../test/short-key-pairs'));

beforeAll(async () => {
  await database.init();
  registerSafeIpc();
});

/**
 * Requests answer with a task id at once; this polls the task until it is neither pending nor
 * running, whether it completed or failed.
 */
async function ended(taskId: string) {
  const task = taskManager.getTask(taskId)!;
  await expect.poll(() => task.status).not.toMatch(/pending|running/);
  return task;
}

test('encryption is switched by tasks that never hold the password', async () => {
  expect(await request('safeStatus')).toBeNull();
  // The blanks around the password are taken off, which is why it opens further down without them.
  const enabling = await ended(await request('safeEnable', ' 恢复密钥 '));
  expect(enabling).toMatchObject({ name: '启用数据加密', status: 'completed', cancellable: false, data: {} });
  expect(await request('safeStatus')).toBe(true);
  await expect(request('safeEnable', 'other')).rejects.toThrow('加密已开启，请先关闭后再重新启用');

  const wrong = await ended(await request('safeDisable', { mode: 'password', password: 'wrong' }));
  expect(wrong).toMatchObject({ status: 'failed', data: { mode: 'password' } });
  expect(wrong.message).toContain('恢复密钥不正确');
  const disabling = await ended(await request('safeDisable', { mode: 'password', password: '恢复密钥' }));
  expect(disabling).toMatchObject({ name: '关闭加密（恢复密钥）', status: 'completed' });
  expect(await request('safeStatus')).toBeNull();
  await expect(request('safeDisable', { mode: 'discard' })).rejects.toThrow('加密未开启');
});

test('refuses what is no password and no way of switching off', async () => {
  await expect(request('safeEnable', ' ')).rejects.toThrow('缺少参数 password');
  // One blank and 1024 letters make 1025 characters: refused, although 1024 would remain after
  // trimming.
  await expect(request('safeEnable', ` ${'a'.repeat(1024)}`)).rejects.toThrow(
    'password 长度不能超过 1024 字符',
  );
  await expect(request('safeDisable', {})).rejects.toThrow(
    '缺少参数 mode，可选值: device, password, discard',
  );
  // The missing password is only noticed while encryption is on. It stays on for the next test,
  // which first switches it off.
  await ended(await request('safeEnable', 'one'));
  await expect(request('safeDisable', { mode: 'password' })).rejects.toThrow(
    '恢复密钥模式下必须提供 password',
  );
});

test('of two presses of the same button only one takes effect', async () => {
  await ended(await request('safeDisable', { mode: 'device' }));
  // Both requests pass the early check, as neither has stored its keys yet. The second fails when
  // its turn comes and the check is repeated.
  const tasks = await Promise.all([request('safeEnable', 'one'), request('safeEnable', 'two')]);
  expect((await Promise.all(tasks.map(ended))).map(({ status }) => status)).toEqual(['completed', 'failed']);
  // Opening with the first password proves that the second task did not replace the keys.
  const opened = await ended(await request('safeDisable', { mode: 'password', password: 'one' }));
  expect(opened.status).toBe('completed');
});

test('windows learn that the keys of sync went with the other secrets', async () => {
  setKeypair({ publicPem: '', privatePem: '', keyId: 'fingerprint', createdAt: '' });
  await ended(await request('safeEnable', 'one'));
  const { page, told } = listeningPage();
  vi.spyOn(BrowserWindow, 'getAllWindows').mockReturnValue([{ webContents: page } as BrowserWindow]);
  await ended(await request('safeDisable', { mode: 'discard' }));
  // Polled, since the message may reach the window after the task has ended.
  await expect.poll(() => told.at(-1)).toMatchObject(['sync:status-changed', { primary: { keyId: null } }]);
});
