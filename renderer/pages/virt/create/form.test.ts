import { expect, test } from 'vitest';
import type { PortRow } from '@/features/virt/ports';
import { buildPayload, defaultForm, validate, type InstanceForm } from './form';

const formWith = (values: Partial<InstanceForm>) => ({
  ...defaultForm(),
  name: 'web',
  password: 'x',
  ...values,
});
const port = (protocol: string, listenPort: number | null = 53): PortRow => ({
  name: '',
  protocol,
  listenPort,
  connectPort: 53,
});

test.each<[Partial<InstanceForm>, string]>([
  [{ name: ' web-01 ', ports: [port('tcp'), port('udp')] }, ''],
  [{ name: '12345' }, '实例名称不能为纯数字'],
  [{ name: 'web-' }, '实例名称无效（1-63 字符，仅字母/数字/连字符，不能以连字符开头或结尾）'],
  [{ password: '' }, '请设置登录密码（cloud-init 注入镜像默认用户）'],
  [{ password: '', empty: true, type: 'virtual-machine' }, ''],
  [{ memory: 64 }, '内存最小 128MiB'],
  [{ ports: Array.from({ length: 33 }, (_, index) => port('tcp', index + 1)) }, '端口映射最多 32 条'],
  [{ ports: [port('tcp'), port('tcp', null)] }, '端口映射第 2 条未填完整'],
  [{ ports: [port('udp'), port('both')] }, '监听端口 53/udp 重复'],
  [{ ports: [port('tcp', null)], type: 'virtual-machine' }, ''],
])('the first problem of a form is named (%#)', (values, problem) => {
  expect(validate(formWith(values))).toBe(problem);
});

test('what the chosen type hides is not sent', () => {
  const entered = { name: ' web ', ports: [port('both')], cpu: 2, diskGB: 40 };
  const common = {
    name: 'web',
    start: true,
    password: 'x',
    source: { mirror: 'kivoran', alias: 'debian/13/cloud' },
    limits_cpu: '2',
  };
  expect(buildPayload(formWith({ ...entered, type: 'virtual-machine' }))).toEqual({
    ...common,
    type: 'virtual-machine',
    disk_size_gb: 40,
  });
  expect(buildPayload(formWith(entered))).toEqual({
    ...common,
    type: 'container',
    ports: ['tcp', 'udp'].map((protocol) => ({ protocol, listen_port: 53, connect_port: 53 })),
  });
});
