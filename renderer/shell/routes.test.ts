import { beforeEach, expect, test, vi } from 'vitest';
import { createMemoryHistory, createRouter } from 'vue-router';
import { toast } from '@/feedback';
import { board, SSH_TERMINAL } from '@/pages/cloud/hub/board';
import { menu, shortcuts } from './menu';
import { routes } from './routes';

const warning = vi.spyOn(toast, 'warning').mockImplementation(() => {});
beforeEach(() => warning.mockClear());

const start = () => createRouter({ history: createMemoryHistory(), routes });

test('an unknown path is named, without its query, and the overview shown instead', async () => {
  const router = start();
  await router.push('/');
  expect(router.currentRoute.value.fullPath).toBe('/dashboard/overview');
  expect(warning).not.toHaveBeenCalled();

  await router.push('/cloud');
  await router.push('/云/file?path=/etc#top');
  expect(router.currentRoute.value.fullPath).toBe('/dashboard/overview');
  expect(warning.mock.calls).toEqual([['页面 "/云/file" 不存在，已返回概览']]);
});

test('every entry of the side menu and card of the cloud launcher leads to a page', () => {
  const targets = [
    ...menu.flatMap(({ key, entries }) => entries?.map(([, target]) => target) ?? [key]),
    ...shortcuts.map(({ key }) => key),
    ...board.flatMap(({ cards }) => cards.map(({ target }) => target)),
  ].filter((target) => target !== SSH_TERMINAL);
  const router = start();
  expect(targets.filter((target) => !router.resolve(target).meta.title)).toEqual([]);
});
