import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { afterEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import DeleteContainerModal from './DeleteContainerModal.vue';

const replyWith = (status: number, body: object) => ({ status, headers: {}, body });
const bridge = {
  transportHttp: vi.fn(async () => replyWith(200, { success: true })),
  serviceCredFindByContainer: vi.fn(() => Promise.reject(new Error('密码数据解密失败'))),
};
stubApi(bridge);
afterEach(() => {
  vi.clearAllMocks();
  document.body.innerHTML = '';
});

async function open(name: string, managedBy: string) {
  const container = { name, managedBy, state: 'exited', status: '', image: '', command: '' };
  const dialog = mount(DeleteContainerModal, {
    props: { modelValue: true, nodeId: '3', container },
    global: { plugins: [ElementPlus] },
  });
  await flushPromises();
  return dialog;
}
async function press(selector: string) {
  document.querySelector<HTMLElement>(selector)!.click();
  await flushPromises();
}

test.each([
  { name: 'pg18', managedBy: 'kvr', tick: true, query: '?purgeData=true', serviceType: 'postgres' },
  { name: 'redis', managedBy: 'kvr', tick: true, query: '?purgeData=true' },
  { name: 'mysql8', managedBy: 'kvr', tick: false, query: '' },
  { name: 'mysql8', managedBy: 'other', tick: true, query: '' },
])(
  'deleting $name of $managedBy (ticked: $tick) purges only what it may, and succeeds whatever becomes of the password',
  async ({ name, managedBy, tick, query, serviceType }) => {
    const dialog = await open(name, managedBy);
    if (tick) await press('input');
    await press('.el-button--danger');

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

test('a container that is missing counts as deleted only after its own purge got no reply', async () => {
  const missing = replyWith(404, { success: false, message: '容器不存在: mysql8' });
  bridge.transportHttp.mockResolvedValueOnce(missing);
  bridge.transportHttp.mockRejectedValueOnce(new Error('请求节点 3 超时'));
  bridge.transportHttp.mockResolvedValueOnce(missing);
  const dialog = await open('mysql8', 'kvr');
  await press('input');
  for (const reason of ['容器不存在: mysql8', '请求节点 3 超时']) {
    await press('.el-button--danger');
    expect(document.body.textContent).toContain(reason);
  }
  expect(dialog.emitted('success')).toBeUndefined();
  await press('.el-button--danger');
  expect(dialog.emitted('success')).toHaveLength(1);
  expect(bridge.serviceCredFindByContainer).toHaveBeenCalledOnce();
  dialog.unmount();
});
