import { randomBytes } from 'node:crypto';
import { readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startFleet } from '../../test/peers/fleet/in-process';
import type { FleetPeer } from '../../test/peers/fleet/peer';
import { uploadFile } from './upload';

vi.mock('electron', () => import('../../test/electron-stub'));

const MB = 2 ** 20;
let fleet: Awaited<ReturnType<typeof startFleet>>;
let node: FleetPeer;
let localPath: string;
beforeAll(async () => {
  fleet = await startFleet();
  node = await fleet.startNode(1);
  localPath = join(app.getPath('userData'), '大文件');
});
afterAll(() => fleet.stop());

function write(size: number) {
  const content = randomBytes(size);
  writeFileSync(localPath, content);
  return content;
}

test('puts the whole file into the folder and tells how far it is', async () => {
  const content = write(24 * MB);
  const told: [number, string][] = [];
  const onProgress = (pct: number, msg: string) => void told.push([pct, msg]);
  const reply = await uploadFile(1, { localPath, path: '//a/b', name: '副本 1', onProgress });
  expect(reply).toMatchObject({ success: true });
  expect(readFileSync(join(node.root, 'a/b/副本 1')).equals(content)).toBe(true);
  expect(told.at(-1)).toEqual([100, '24.00 / 24.00 MB']);
  write(0);
  await uploadFile(1, { localPath, path: '/', name: 'empty' });
  expect(readFileSync(join(node.root, 'empty'))).toHaveLength(0);
});

test('fails when the file is gone or becomes shorter, the connection is cut or the operator cancels', async () => {
  await expect(uploadFile(1, { localPath: `${localPath}.gone`, name: 'gone' })).rejects.toThrow(
    '文件上传失败: 本机文件不存在（ENOENT',
  );

  write(64 * MB);
  const shorten = () => truncateSync(localPath, 2 * MB);
  await expect(uploadFile(1, { localPath, name: 'short', onProgress: shorten })).rejects.toThrow(
    '文件上传失败: 文件在上传期间变短了',
  );

  write(64 * MB);
  await expect(uploadFile(1, { localPath, name: 'cut', onProgress: node.disconnect })).rejects.toThrow(
    '文件上传失败: 连接中断',
  );

  const controller = new AbortController();
  const cancel = () => controller.abort(new Error('已取消'));
  await expect(
    uploadFile(1, { localPath, name: 'cancelled', signal: controller.signal, onProgress: cancel }),
  ).rejects.toThrow('文件上传失败: 已取消');
});

test('hears a refusal while the file is still on its way', async () => {
  write(64 * MB);
  node.faults.set('/file', { refuse: '磁盘已满', status: 507 });
  expect(await uploadFile(1, { localPath, name: 'refused' })).toMatchObject({
    success: false,
    error: '磁盘已满',
  });
  node.faults.set('/file', { missing: true });
  expect(await uploadFile(1, { localPath, name: 'unknown' })).toEqual({
    success: false,
    error: '404 page not found\n',
  });
  node.faults.clear();
});
