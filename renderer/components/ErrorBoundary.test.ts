import { flushPromises, mount } from '@vue/test-utils';
import { expect, test, vi } from 'vitest';
import { defineComponent, h, onMounted, ref } from 'vue';
import ErrorBoundary from './ErrorBoundary.vue';

test('a failed click and a late error of a page that has gone leave the content standing', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  let failLate!: (error: Error) => void;
  const first = defineComponent(() => {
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
