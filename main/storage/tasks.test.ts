/*
 * Runs uploadItems under a fake clock to check the combined progress and the thinned log.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { uploadItems } from './tasks';

vi.mock('electron', () => import('../../test/electron-stub'));

test('items share the progress, which is logged once a second and at its end', async () => {
  vi.useFakeTimers({ now: 1_000_000 });
  onTestFinished(() => void vi.useRealTimers());
  const progress: number[] = [];
  const log: string[] = [];
  const transfer = {
    signal: new AbortController().signal,
    onProgress: (percent: number) => void progress.push(percent),
    addLog: (line: string) => void log.push(line),
  };

  await uploadItems([{ localPath: '/a' }, { localPath: '/b' }], transfer, async (_item, step) => {
    for (const percent of [-1, 50, 100]) step.onProgress(percent, `${percent}%`);
    step.addLog('上传完成');
    vi.advanceTimersByTime(1000);
  });

  // For b, 50 gives (1 + 0.5) / 2 = 75, and -1 counts as 0.
  expect(progress).toEqual([0, 25, 50, 50, 50, 75, 100, 100]);
  // Skips the four lines of a. The 50% of b was replaced by its 100% within the same second.
  expect(log.slice(4)).toEqual([
    '正在上传: b  -1%',
    '正在上传: b  100%',
    '上传完成',
    '已上传: b (2/2)',
    '批量上传完成',
  ]);
});
