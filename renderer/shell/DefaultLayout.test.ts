/*
 * Mounts the real layout with a router in memory to see when it creates a page anew. The pages use
 * useRouteQueryOnce, which takes the query out of the address and so causes a navigation of its
 * own. The tests check that this extra navigation neither creates the page twice nor cancels
 * another one.
 */
import { flushPromises, mount } from '@vue/test-utils';
import { expect, test } from 'vitest';
import { defineComponent, h, ref } from 'vue';
import { createMemoryHistory, createRouter } from 'vue-router';
import { useRouteQueryOnce } from '@/composables/useRouteQuery';
import DefaultLayout from './DefaultLayout.vue';

const stubs = {
  StarryBackground: true,
  SideMenu: true,
  TabBar: true,
  DatabaseNotice: true,
  SyncModeBanner: true,
  FooterMenu: true,
  AiChatPanel: true,
  TaskMonitorModal: true,
};

test('each navigation creates its page anew, but not the one that takes away its own query', async () => {
  const created: string[] = [];
  const page = defineComponent(() => {
    const { node, path } = useRouteQueryOnce('node', 'path');
    // Runs once for each instance, so the list counts creations and not renders.
    created.push(`${node}:${path}`);
    return () => h('p');
  });
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page?', component: page }],
  });
  mount(DefaultLayout, { global: { plugins: [router], stubs } });

  const visit = async (address: string) => {
    await router.push(address);
    await flushPromises();
    return router.currentRoute.value.fullPath;
  };
  expect(await visit('/files?node=3&path=/etc')).toBe('/files');
  expect(await visit('/files?node=4')).toBe('/files');
  expect(await visit('/sites')).toBe('/sites');
  // The second visit has the same path as the first and still gets a new page. A missing parameter
  // arrives as empty text.
  expect(created).toEqual(['3:/etc', '4:', ':']);
});

test('a page that takes away its query does not call off the next one, which is still loading', async () => {
  // While this is false the route is current but its editor does not exist, so the query is still
  // in the address.
  const hasFadedIn = ref(false);
  const editor = defineComponent(() => {
    useRouteQueryOnce('name');
    return () => h('p');
  });
  let load!: (page: typeof editor) => void;
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/editor', component: defineComponent(() => () => (hasFadedIn.value ? h(editor) : null)) },
      { path: '/late', component: () => new Promise<typeof editor>((resolve) => (load = resolve)) },
    ],
  });
  mount(DefaultLayout, { global: { plugins: [router], stubs } });
  await router.push('/editor?name=web');
  // Not awaited, as it stays pending until load is called below.
  const arrived = router.push('/late');
  await flushPromises();
  // Creates the editor in the middle of the pending navigation; replacing the address now would
  // cancel the way to /late.
  hasFadedIn.value = true;
  await flushPromises();
  load(editor);
  await arrived;
  expect(router.currentRoute.value.path).toBe('/late');
});
