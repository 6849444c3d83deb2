/*
 * Checks the route table against those who point into it: the side menu, the shortcuts, the cloud
 * launcher and the assistant's manual. Apart from the redirects, which are really navigated, paths
 * are only resolved, so no page is loaded. A path counts as known when its route has a title.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createMemoryHistory, createRouter } from 'vue-router';
import { toast } from '@/lib/feedback';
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
  // The query and the hash must show up neither in the warning nor in the new address.
  await router.push('/云/file?path=/etc#top');
  expect(router.currentRoute.value.fullPath).toBe('/dashboard/overview');
  expect(warning.mock.calls).toEqual([['页面 "/云/file" 不存在，已返回概览']]);
});

test('every entry of the side menu and card of the cloud launcher leads to a page', () => {
  // A group contributes its entries and not its key; an item without entries contributes the key.
  const targets = [
    ...menu.flatMap(({ key, entries }) => entries?.map(([, target]) => target) ?? [key]),
    ...shortcuts.map(({ key }) => key),
    ...board.flatMap(({ cards }) => cards.map(({ target }) => target)),
  ].filter((target) => target !== SSH_TERMINAL);
  const router = start();
  // An unknown path still matches the catch-all route, but that one has no title, and resolving
  // does not follow its redirect.
  expect(targets.filter((target) => !router.resolve(target).meta.title)).toEqual([]);
});

test('every page that the assistant names stands', () => {
  const texts = import.meta.glob<string>('../../main/ai/manual/**/*.md', {
    query: '?raw',
    import: 'default',
    eager: true,
  });
  const navigation = Object.entries(texts).find(([file]) => file.endsWith('navigation.md'))![1];
  const listed = [...navigation.matchAll(/`(\/[a-z0-9/-]+)`/g)];
  const linked = Object.values(texts).flatMap((text) => [...text.matchAll(/\]\((\/[^)]*)\)/g)]);
  // Guards against a pattern that silently finds nothing. The number has to follow when
  // navigation.md gains or loses a path.
  expect(listed).toHaveLength(58);
  const router = start();
  const paths = [...listed, ...linked].map(([, path]) => path!);
  expect(paths.filter((path) => !router.resolve(path).meta.title)).toEqual([]);
});
