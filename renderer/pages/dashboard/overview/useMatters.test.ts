/*
 * Checks that saving reminders builds on a list that was really read. Replies are queued one by
 * one, so their order must match the reads and saves that useMatters makes.
 */
import { flushPromises } from '@vue/test-utils';
import { expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { useMatters } from './useMatters';

const mattersList = vi.fn();
const mattersSave = vi.fn();
stubApi({ mattersList, mattersSave });

const matter = (title: string) => ({ title, time: 1, isUrgent: false });
/**
 * The etag is made of the titles, so an expected save shows which list it was built on.
 */
const stored = (...titles: string[]) => ({ success: true, data: titles.map(matter), etag: titles.join() });

test('nothing is written before the list was read, and then nothing of it is lost', async () => {
  // The first read starts without a call to loadMatters, so its failure is queued beforehand.
  mattersList.mockRejectedValueOnce(new Error('文件被占用'));
  const { items, error, saveAll } = useMatters();
  await flushPromises();
  expect(error.value).toBe('文件被占用');

  const add = () => saveAll((known) => [matter('新'), ...known]);
  // With no list at hand, saveAll reads once more; when that fails too, it gives up before
  // writing.
  mattersList.mockRejectedValueOnce(new Error('文件被占用'));
  expect(await add()).toBe(false);
  expect(mattersSave).not.toHaveBeenCalled();

  mattersList.mockResolvedValueOnce(stored('甲', '乙'));
  mattersSave.mockResolvedValueOnce({ success: true, etag: 'next' });
  expect(await add()).toBe(true);
  expect(mattersSave).toHaveBeenCalledWith({ data: ['新', '甲', '乙'].map(matter), etag: '甲,乙' });
  expect(items.value).toHaveLength(3);
});

test('a list that changed meanwhile is shown as it is now, and the next save builds on it', async () => {
  mattersList.mockResolvedValueOnce(stored('甲'));
  const { items, saveAll } = useMatters();
  await flushPromises();

  const clear = () => saveAll((known) => known.filter(({ title }) => title !== '甲'));
  mattersSave.mockResolvedValueOnce({ success: false, code: 'ETAG_MISMATCH', message: '内容已变更' });
  // Queued for the reload that saveAll makes itself after the mismatch.
  mattersList.mockResolvedValueOnce(stored('甲', '乙'));
  expect(await clear()).toBe(false);
  expect(items.value).toHaveLength(2);

  mattersSave.mockResolvedValueOnce({ success: true, etag: 'next' });
  // The same change runs on the reloaded list, so 乙, added by someone else, survives.
  expect(await clear()).toBe(true);
  expect(mattersSave).toHaveBeenLastCalledWith({ data: [matter('乙')], etag: '甲,乙' });
});
