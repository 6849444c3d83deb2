/*
 * Checks the browser tab store without any web view: plain objects play the part of the news, and
 * a mock records the actions that the store asks for. A fresh pinia before each test also restarts
 * the tab numbers, so the second tab opened is btab-1 each time.
 */
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { useBrowserTabStore } from './tabs';

const act = vi.fn();
stubApi({ browserTabAction: act });

const news = (wcId: number, url: string, title = '') => ({
  wcId,
  url,
  title,
  loading: false,
  canGoBack: true,
  canGoForward: false,
});

let store: ReturnType<typeof useBrowserTabStore>;
beforeEach(() => {
  setActivePinia(createPinia());
  store = useBrowserTabStore();
  act.mockClear();
});
const open = (...names: string[]) => names.map((name) => store.openUrl(`https://${name}.example/`)!);

test('finds the tab that shows a page, by where it began and by where it went', () => {
  const [first] = open('a', 'b');
  store.bindTab(first!, 7);
  store.applyTabState(news(7, 'https://a.example/next'));

  for (const url of ['https://a.example/', 'https://a.example/next']) {
    // Moves away first, so that the return to the first tab is the store's doing.
    store.setActive('btab-1');
    expect(store.openUrl(url)).toBe(first);
    expect(store.activeTabId).toBe(first);
  }
  expect(act).not.toHaveBeenCalled();
  store.openUrl('https://a.example/', { reloadIfDup: true });
  expect(act).toHaveBeenCalledExactlyOnceWith(7, 'reload');
});

test('refuses a thirteenth tab, yet shows pages that are open', () => {
  const ids = open(...'abcdefghijkl');
  expect(store.openUrl('https://m.example/')).toBeNull();
  expect(store.openUrl('https://a.example/')).toBe(ids[0]);
  expect(store.tabs).toHaveLength(12);
});

// The numbers are indexes into the ids as opened: closed, active before, active after. Closing 1
// moves tab 2 into its place; closing 2 leaves no right neighbour, so 1 follows.
test.each([
  ['the active tab in the middle', 1, 1, 2],
  ['the active last tab', 2, 2, 1],
  ['a tab that is not active', 0, 1, 1],
])('closing %s', (_which, closed, active, next) => {
  const ids = open('a', 'b', 'c');
  store.setActive(ids[active]!);
  store.closeTab(ids[closed]!);
  expect(store.activeTabId).toBe(ids[next]);
});

test('gives news only to the tab of the web view they come from', () => {
  const [closed] = open('a');
  store.bindTab(closed!, 7);
  store.closeTab(closed!);
  const [tab] = open('a');
  // The new tab has no web view id yet, so both pieces of news are held back; binding 8 applies
  // only the second.
  store.applyTabState(news(7, 'https://a.example/', 'late news of the closed tab'));
  store.applyTabState(news(8, 'https://a.example/', 'Panel'));
  expect(store.activeTab).toMatchObject({ title: 'a.example', loading: true });

  store.bindTab(tab!, 8);
  expect(store.activeTab).toMatchObject({ wcId: 8, title: 'Panel', loading: false, canGoBack: true });
  // News with an empty title keeps the title before it.
  store.applyTabState(news(8, 'https://a.example/login'));
  expect(store.activeTab).toMatchObject({ url: 'https://a.example/login', title: 'Panel' });
});
