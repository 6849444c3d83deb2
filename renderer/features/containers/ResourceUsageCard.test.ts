import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import ResourceUsageCard from './ResourceUsageCard.vue';

const transportHttp = vi.fn();
stubApi({ transportHttp });
const MB = 1024 ** 2;
const stats = (data: object) => ({
  status: 200,
  headers: {},
  body: { success: true, data: { running: true, cpuPercent: 0, memPercent: 0, ...data } },
});

test('another node with a container of the same name never shows the figures of the former', async () => {
  transportHttp.mockResolvedValueOnce(stats({ cpuPercent: 250, memUsage: 512 * MB, memLimit: 0 }));
  const card = mount(ResourceUsageCard, {
    props: { containerName: 'mysql8' },
    global: { plugins: [ElementPlus] },
  });
  expect(transportHttp).not.toHaveBeenCalled();

  await card.setProps({ nodeId: '1' });
  await flushPromises();
  expect(card.text()).toContain('250.0%');
  expect(card.text()).toContain('512 MB / 不限');

  transportHttp.mockReturnValueOnce(new Promise(() => {}));
  await card.setProps({ nodeId: '2' });
  expect(card.text()).toContain('加载中...');
  expect(transportHttp).toHaveBeenLastCalledWith(2, expect.anything());
  card.unmount();
});

test('memory reads in the unit that fits, and a use of nothing is no missing limit', async () => {
  const cases = [
    [0, 2048 * MB, '0 B / 2.0 GB'],
    [512, 512 * MB, '512 B / 512 MB'],
  ] as const;
  for (const [memUsage, memLimit, shown] of cases) {
    transportHttp.mockResolvedValueOnce(stats({ memUsage, memLimit }));
    const card = mount(ResourceUsageCard, {
      props: { nodeId: '1', containerName: 'pg18' },
      global: { plugins: [ElementPlus] },
    });
    await flushPromises();
    expect(card.text()).toContain(shown);
    card.unmount();
  }
});
