/*
 * Mounts the boundary around slot content that fails in different ways and checks which failures
 * replace that content. A rejected click handler, or a late rejection from a component already
 * swapped out, is logged and the content stays; an error thrown amid an update brings up the
 * failure text instead. In both tests the slot reads a ref, so changing that ref swaps or breaks
 * the content.
 */
import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test, vi } from 'vitest';
import { computed, defineComponent, h, onMounted, ref, Teleport, watch } from 'vue';
import ErrorBoundary from './ErrorBoundary.vue';

test('a failed click and a late error of a page that has gone leave the content standing', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  let failLate!: (error: Error) => void;
  const first = defineComponent(() => {
    // Vue attaches its error handling to a promise that a hook returns, so calling failLate after
    // the swap reports an error for a component that is already unmounted.
    onMounted(() => new Promise((_resolve, reject) => (failLate = reject)));
    return () => h('p');
  });
  const second = () => h('button', { onClick: () => Promise.reject(new Error('click')) }, '保存');
  const isFirst = ref(true);
  const boundary = mount(ErrorBoundary, {
    props: { owner: 1 },
    slots: { default: () => h(isFirst.value ? first : second) },
  });
  isFirst.value = false;
  await flushPromises();
  failLate(new Error('late'));
  await boundary.get('button').trigger('click');
  await flushPromises();
  expect(boundary.text()).toBe('保存');
  expect(logged).toHaveBeenCalledTimes(2);
});

test('content that fails amid an update gives way, and so does the failed state', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const rows = ref<object[]>([]);
  const table = defineComponent({
    props: { rows: { type: Array<object>, required: true } },
    setup(props) {
      const names = computed(() => props.rows.map((row) => row.toString()));
      // Vue reads the source of such a watcher while it updates the parent.
      watch(names, () => {});
      return () => h('table');
    },
  });
  const dialog = () => h(Teleport, { to: 'body' }, [h('p', '对话框'), h(table, { rows: [] })]);
  const page = () => [h(table, { rows: rows.value }), h('div', [h(dialog)]), dialog()];
  const boundary = mount(ErrorBoundary, {
    props: { owner: 1 },
    slots: { default: () => h(rows.value.length < 2 ? page : 'p') },
    global: { plugins: [ElementPlus] },
  });
  // The null row makes row.toString() throw inside the computed, which the watcher reads during
  // the update.
  rows.value = [null!];
  await flushPromises();
  expect(boundary.text()).toContain('内容无法显示');
  expect(boundary.find('table').exists()).toBe(false);
  // With two rows the slot yields a plain p, and the new owner lets it show.
  rows.value = [{}, {}];
  await boundary.setProps({ owner: 2 });
  expect(boundary.html()).toBe('<p></p>');
});
