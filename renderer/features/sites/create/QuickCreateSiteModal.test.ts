/*
 * Drives the mounted modal through the page body and reads what it sends from the mocked node
 * transport. `open` queues the reply to the read of the container, opens the modal and types the
 * domains; a test then queues the reply to the creation and calls `submit`. The order matters,
 * since replies are handed out in the order in which they were queued.
 */
import { DOMWrapper, flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { afterEach, expect, test, vi } from 'vitest';
import type { ContainerInspectRecord } from '@/features/containers/types';
import { stubApi } from '@test/stub-api';
import QuickCreateSiteModal from './QuickCreateSiteModal.vue';

/**
 * `vi.mock` is moved above the imports, so the router has to be hoisted too in order to exist when
 * the factory's result is used.
 */
const router = vi.hoisted(() => ({ push: vi.fn() }));
vi.mock('vue-router', () => ({ useRouter: () => router }));
const transportHttp = vi.fn();
stubApi({ transportHttp });
// A reset also discards queued replies that a test did not use, which would otherwise answer the
// next test's first call.
afterEach(() => transportHttp.mockReset());

const screen = new DOMWrapper(document.body);
const sent = () => JSON.parse(transportHttp.mock.lastCall![1].body);
const choices = () => screen.findAll('.el-select-dropdown__item').map((option) => option.text());

async function open(ports: string[], settings: ContainerInspectRecord = {}) {
  transportHttp.mockResolvedValueOnce({ status: 200, body: { success: true, data: settings } });
  const modal = mount(QuickCreateSiteModal, { attachTo: document.body, global: { plugins: [ElementPlus] } });
  // The reply must be queued before this line, because opening the modal starts the read.
  await modal.setProps({ modelValue: true, nodeId: '5', containerName: 'shop', ports });
  await flushPromises();
  // Covers spaces, capitals, a blank line and a pasted URL with a non-ASCII name; two clean names
  // are expected from it.
  await screen.get('textarea').setValue(' Shop.test \n\nhttps://例子.测试/');
  return modal;
}
async function submit() {
  await screen.get('form').trigger('submit');
  await flushPromises();
}

test('proxies to the host port, or to the container by its name, and stays open after a refusal', async () => {
  const ports = { '80/tcp': [{ hostPort: '8080' }] };
  // The range cannot be parsed, and 443 is only exposed, so the host has a single port to offer:
  // 8080.
  const modal = await open(['9000-9001/tcp', '443/tcp', '0.0.0.0:8080->80/tcp'], { ports });
  expect(choices()).toEqual(['8080（宿主机端口）']);
  transportHttp.mockResolvedValueOnce({ status: 409, body: { success: false, message: '域名已存在' } });
  await submit();
  expect(transportHttp).toHaveBeenCalledWith(
    5,
    expect.objectContaining({ method: 'POST', path: '/caddy/sites' }),
  );
  expect(sent()).toEqual({
    domains: '["shop.test","xn--fsqu00a.xn--0zwm56d"]',
    backend: { scheme: 'http', host: '127.0.0.1', port: 8080 },
  });
  expect(screen.text()).toContain('域名已存在');
  expect(modal.emitted('update:modelValue')).toBeUndefined();

  transportHttp.mockResolvedValueOnce({ status: 201, body: { success: true } });
  // Seen from the container, the mapping 8080->80 is reached at port 80 under the container's
  // name.
  await screen.get('input[value=container]').setValue();
  await submit();
  expect(sent().backend).toEqual({ scheme: 'http', host: 'shop', port: 80 });
  // Exactly one event of each kind in total, so the refused attempt before it emitted neither.
  expect(modal.emitted()).toMatchObject({ success: [[]], 'update:modelValue': [[false]] });
  modal.unmount();
});

test.each([[[]], [['0/tcp']]])('sends nothing for a container with the ports %j', async (ports) => {
  const modal = await open(ports);
  await submit();
  // The message may come as a form error or as a toast, and only after a delay, hence the polling.
  await expect
    .poll(() => screen.get('.el-form-item__error, .el-message--warning').text())
    .toBe('请选择回源端口');
  // The one call is the read of the container.
  expect(transportHttp).toHaveBeenCalledOnce();
  modal.unmount();
});

test('a port that the next start changes has to be fixed first; on the network of the host, all are fixed', async () => {
  // An empty host port in the settings means that 32768 was assigned for this run only.
  const ports = { 80: [{ hostPort: '' }] };
  const modal = await open(['127.0.0.1:32768->80/tcp'], { ports });
  await submit();
  expect(transportHttp).toHaveBeenCalledOnce();
  const fix = screen.findAll('button').find((button) => button.text() === '固定端口')!;
  await fix.trigger('click');
  const query = { name: 'shop', nodeId: '5', fixPorts: 'true' };
  expect(router.push).toHaveBeenCalledWith({ path: '/node/container-editor', query });
  // The body is shared, so the first modal has to go before the next one opens, or the queries
  // could find its elements.
  modal.unmount();

  const another = await open(['80/tcp'], { ports, networkMode: 'host' });
  expect(choices()).toEqual(['80（宿主机端口）']);
  transportHttp.mockResolvedValueOnce({ status: 201, body: { success: true } });
  await submit();
  expect(sent().backend.port).toBe(80);
  another.unmount();
});
