import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test, vi } from 'vitest';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { stubApi } from '@test/stub-api';
import TimeSyncCard from './TimeSyncCard.vue';

const transportHttp = vi.fn(async () => ({ status: 200, headers: {}, body: { success: true, data: {} } }));
stubApi({ transportHttp });

test('a task lets an open toolbox read the clock again, and leaves a closed one with what it has', async () => {
  const reads = () => transportHttp.mock.calls.filter((call) => JSON.stringify(call).includes('"/time"'));
  const monitor = useTaskMonitor();
  const card = mount(TimeSyncCard, {
    props: { nodeId: '1', shown: false },
    global: { plugins: [ElementPlus] },
  });
  async function followTask() {
    monitor.open('update', 1);
    await flushPromises();
    monitor.close();
    await flushPromises();
  }
  await followTask();
  expect(reads()).toHaveLength(1);
  await card.setProps({ shown: true });
  await followTask();
  expect(reads()).toHaveLength(2);
  card.unmount();
});
