import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { listApps } from '@/features/app-templates/catalogue';
import type { ContainerInspectRecord } from '@/features/containers/types';
import { stubApi } from '@test/stub-api';
import { buildRequest } from './request';
import { useContainerEditor } from './useContainerEditor';
import { useContainerLoader } from './useContainerLoader';

const transportHttp = vi.fn();
stubApi({ transportHttp });
const replyWith = (data: ContainerInspectRecord) => ({ status: 200, body: { success: true, data } });

const { form, mode, resetForm } = useContainerEditor();
let scope: EffectScope;
let loader: ReturnType<typeof useContainerLoader>;

beforeEach(() => {
  resetForm();
  scope = effectScope();
  loader = scope.run(useContainerLoader)!;
});
afterEach(() => scope.stop());

async function load(record: ContainerInspectRecord) {
  transportHttp.mockResolvedValueOnce(replyWith(record));
  await loader.loadForEdit('3', 'web');
}

test('a container of any template is updated with the request that created it', async () => {
  for (const { id } of listApps()) {
    loader.loadFromAppstore(id);
    const created = buildRequest(form, mode);
    await load(created);
    expect(buildRequest(form, mode)).toEqual({ ...created, update: true, initFiles: undefined });
  }
});

test('a template fills the form, and editing the form leaves the catalogue alone', () => {
  loader.loadFromAppstore('caddy');
  expect(form).toMatchObject({ name: 'caddy', nameLocked: true, network: '', networkMode: 'host' });

  const catalogue = JSON.stringify(listApps());
  loader.loadFromAppstore('php');
  expect(form).toMatchObject({ name: expect.stringMatching(/^php-[a-z0-9]{8}$/), labels: ['kvr.kind=php'] });
  form.ports[0]!.hostPort = form.env[0]!.value = form.volumes[0] = 'changed';
  expect(JSON.stringify(listApps())).toBe(catalogue);
});

test("a container's variables go back into its template's fields", async () => {
  const labels = { 'managed-by': 'kvr', 'appstore-id': 'mysql8' };
  await load({ env: ['MYSQL_ROOT_PASSWORD=old', 'TZ=UTC', 'MYSQL_ROOT_PASSWORD=a=b'], labels });
  expect(mode).toEqual({ type: 'edit', managed: true, nodeId: '3' });
  expect(form).toMatchObject({ env: [{ key: 'TZ' }], appFields: [{ value: 'a=b' }], labels: [] });
  expect(form.imageOptions).not.toEqual([]);

  await load({ labels });
  expect(form.appFields[0]!.value).toHaveLength(20);
});

test("a stranger's container keeps its arguments and addresses, and loses an unknown template", async () => {
  const cmd = ['sh', '-c', 'npm i && npm start'];
  const bindings = ['10.0.0.5', '0.0.0.0', '::'].map((hostIp) => ({ hostIp, hostPort: '8080' }));
  await load({
    cmd,
    ports: { 80: bindings, 81: null, 82: [{ hostPort: '8080' }] },
    labels: { 'managed-by': 'x', 'appstore-id': 'gone' },
  });
  expect(mode.managed).toBe(false);
  expect(form.ports.map(({ containerPort, hostIp }) => `${hostIp}->${containerPort}`)).toEqual([
    '10.0.0.5->80',
    '0.0.0.0->80',
    '0.0.0.0->82',
  ]);
  expect(buildRequest(form, mode).cmd).toEqual(cmd);
  expect(buildRequest(form, mode).labels).toEqual({ 'managed-by': 'kvr' });
});

test('a load that fails leaves the form as it was', async () => {
  form.name = 'typed';
  transportHttp.mockResolvedValueOnce({ status: 404, body: '' });
  await expect(loader.loadForEdit('3', 'web')).rejects.toThrow('获取容器配置失败');
  expect(() => loader.loadFromAppstore('gone')).toThrow('应用模板不存在: gone');
  expect(() => loader.loadFromCommand('docker run')).toThrow();
  expect([form.name, mode.type, loader.loading.value]).toEqual(['typed', 'create', false]);
});

test.each([
  ['a newer load', () => load({ name: 'newer' }), 'newer'],
  ['an import', () => loader.loadFromCommand('docker run --name imported nginx'), 'imported'],
  ['leaving the page', () => scope.stop(), ''],
])('a reply that comes after %s changes nothing', async (_name, meanwhile, name) => {
  let reply!: (result: unknown) => void;
  transportHttp.mockReturnValueOnce(new Promise((resolve) => (reply = resolve)));
  const late = loader.loadForEdit('3', 'late');
  await meanwhile();
  reply(replyWith({ name: 'late' }));
  expect(await late).toBe(false);
  expect(form.name).toBe(name);
});
