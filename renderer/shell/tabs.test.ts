/*
 * Runs the tab store against a real router with in-memory history, so that what the tabs hold and
 * which page is shown are checked together. Each test builds its own app, router and store, acts
 * on the store or navigates, then compares one line of tabs and the current path. The star in that
 * line marks the active tab.
 */
import { flushPromises } from '@vue/test-utils';
import { createPinia } from 'pinia';
import { expect, test } from 'vitest';
import { createApp } from 'vue';
import { createMemoryHistory, createRouter } from 'vue-router';
import { useTabStore } from './tabs';

async function start() {
  const page = { render: () => null };
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: page }],
  });
  const pinia = createPinia();
  // The app is never mounted; installing both plugins is enough for the store's setup to find the
  // router.
  createApp(page).use(pinia).use(router);
  await router.push('/dashboard/overview');
  const store = useTabStore(pinia);
  return {
    store,
    /** Lets navigations end; returns the tabs with the active one marked, and the page shown. */
    async state() {
      await flushPromises();
      const tabs = store.tabs.map(({ id, route }) => (id === store.activeTabId ? '*' : '') + route.slice(1));
      return [tabs.join(' '), router.currentRoute.value.fullPath.slice(1)];
    },
    go: (path: string) => router.push(path),
  };
}

test('every navigation changes the active tab alone', async () => {
  const { store, state, go } = await start();
  store.createTab('/a');
  store.createTab('/b');
  await go('/c?node=1');
  expect(await state()).toEqual(['dashboard/overview a *c?node=1', 'c?node=1']);

  store.setActiveTab('tab-1');
  expect(await state()).toEqual(['dashboard/overview *a c?node=1', 'a']);

  // A page that is still on its way belongs to nobody once another tab is chosen.
  void go('/late');
  store.setActiveTab('tab-0');
  expect(await state()).toEqual(['*dashboard/overview a c?node=1', 'dashboard/overview']);
});

test('closing the active tab passes to its right neighbour, else to the last; the first tab stays', async () => {
  const { store, state } = await start();
  for (const route of ['/a', '/b', '/c']) store.createTab(route);

  store.setActiveTab('tab-1');
  // b slides into position 1, which a has left, and becomes active.
  store.closeTab('tab-1');
  expect(await state()).toEqual(['dashboard/overview *b c', 'b']);
  store.closeTab('tab-3');
  expect(await state()).toEqual(['dashboard/overview *b', 'b']);
  // Nothing stands to the right of b, so the first tab takes over. The calls after it change
  // nothing, since tab-0 is not closable and tab-9 does not exist.
  store.closeTab('tab-2');
  store.closeTab('tab-0');
  store.closeTab('tab-9');
  store.setActiveTab('tab-9');
  expect(await state()).toEqual(['*dashboard/overview', 'dashboard/overview']);
});

test('a sixth tab is refused, and numbers are never given twice', async () => {
  const { store, state } = await start();
  expect(['/a', '/b', '/c', '/d', '/e'].map((route) => store.createTab(route))).toEqual([
    'tab-1',
    'tab-2',
    'tab-3',
    'tab-4',
    null,
  ]);
  expect(await state()).toEqual(['dashboard/overview a b c *d', 'd']);

  // The refused call used up no number, so the next is 5, although there is room again.
  store.closeTab('tab-4');
  expect(store.createTab()).toBe('tab-5');
});
