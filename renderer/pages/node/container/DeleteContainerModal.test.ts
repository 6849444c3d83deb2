import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { afterEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import DeleteContainerModal from './DeleteContainerModal.vue';

const bridge = {
  transportHttp: vi.fn(async () => ({ status: 200, headers: {}, body: { success: true } })),
  serviceCredFindByContainer: vi.fn(() => Promise.reject(new Error('密码数据解密失败'))),
};
stubApi(bridge);
afterEach(() => {
  vi.clearAllMocks();
  document.body.innerHTML = '';
});

test.each([
  { name: 'pg18', managedBy: 'kvr', tick: true, query: '?purgeData=true', serviceType: 'postgres' },
  { name: 'redis', managedBy: 'kvr', tick: true, query: '?purgeData=true' },
  { name: 'mysql8', managedBy: 'kvr', tick: false, query: '' },
  { name: 'mysql8', managedBy: 'other', tick: true, query: '' },
])(
  'deleting $name of $managedBy (ticked: $tick) purges only what it may, and succeeds whatever becomes of the password',
  async ({ name, managedBy, tick, query, serviceType }) => {
    const container = { name, managedBy, state: 'exited', status: '', image: '', command: '' };
    const dialog = mount(DeleteContainerModal, {
      props: { modelValue: true, nodeId: '3', container },
      global: { plugins: [ElementPlus] },
    });
    await flushPromises();
    if (tick) document.querySelector('input')!.click();
    await flushPromises();
    document.querySelector<HTMLElement>('.el-button--danger')!.click();
    await flushPromises();

    expect(bridge.transportHttp).toHaveBeenCalledExactlyOnceWith(
      3,
      expect.objectContaining({ method: 'DELETE', path: `/containers/${name}${query}` }),
    );
    expect(bridge.serviceCredFindByContainer.mock.calls).toEqual(
      serviceType ? [[{ nodeId: 3, serviceType, containerName: name }]] : [],
    );
    expect(dialog.emitted('success')).toHaveLength(1);
    dialog.unmount();
  },
);
