import { existsSync } from 'node:fs';
import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { resolveSavePath } from '../core/save-path';
import { abandonTransfers, pipeToFile } from './transfer';

vi.mock('electron', () => import('../../test/electron-stub'));

test('quitting leaves no unfinished file, and starts no new one', async () => {
  const savePath = resolveSavePath('movie.mkv');
  const stream = new PassThrough();
  const transfer = pipeToFile(stream, savePath, 10);
  stream.write('half');
  expect(existsSync(savePath)).toBe(true);
  abandonTransfers();
  expect(existsSync(savePath)).toBe(false);
  await expect(transfer).rejects.toThrow();

  const next = new PassThrough();
  await expect(pipeToFile(next, savePath, 10)).rejects.toThrow('程序正在退出');
  expect([existsSync(savePath), next.destroyed]).toEqual([false, true]);
});
