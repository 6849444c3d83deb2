import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { createPinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { NODE_TYPE } from '@bridge/node';
import { toast } from '@/lib/feedback';
import { stubApi } from '@test/stub-api';
import NodeSelector from './NodeSelector.vue';

const nodeTypes = vi.fn();
stubApi({ nodeTypes });

const web = { id: 3, type: '1', remark: 'web' };
const nameless = { id: 12, type: '1', remark: '' };
const host = { id: 1, type: '4', remark: 'host' };

beforeEach(() => {
  localStorage.clear();
  nodeTypes.mockResolvedValue([nameless, host, web]);
});

async function start(props: Partial<InstanceType<typeof NodeSelector>['$props']> = {}) {
  const picker = mount(NodeSelector, {
    props: { nodeType: NODE_TYPE.general, ...props },
    global: { plugins: [ElementPlus, createPinia()] },
  });
  await flushPromises();
  return {
    picker,
    reported: () => (picker.emitted('node-selected') ?? []).map(([node]) => (node as { id: string }).id),
  };
}
const remembered = (key = '1') => localStorage.getItem(`selected_node_id_type_${key}`);

test('starts with the wished node, else the remembered one, else the lowest id of its types', async () => {
  expect((await start()).reported()).toEqual(['3']);
  expect(remembered()).toBe('3');

  expect((await start({ initialNodeId: 12 })).reported()).toEqual(['12']);
  expect((await start({ initialNodeId: 1 })).reported(), 'a node of another type').toEqual(['12']);
  expect((await start({ nodeType: [1, 4] })).reported()).toEqual(['1']);
  expect(remembered('1_4')).toBe('1');
});

test('a remembered node that is gone gives way to another, or to none when the page wants a choice', async () => {
  localStorage.setItem('selected_node_id_type_1', '99');
  expect((await start({ autoSelect: false })).reported()).toEqual([]);
  expect(remembered()).toBeNull();

  const { picker, reported } = await start();
  nodeTypes.mockResolvedValue([nameless]);
  await picker.find('button').trigger('click');
  await flushPromises();
  expect(reported()).toEqual(['3', '12']);
});

test('a list that cannot be read is told to the operator, and the remembered choice stays', async () => {
  const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
  localStorage.setItem('selected_node_id_type_1', '12');
  nodeTypes.mockRejectedValue(new Error('坏了'));
  const { picker, reported } = await start({ failedPrefix: '节点错误: ' });
  expect(error.mock.calls).toEqual([['节点错误: 坏了']]);
  expect(picker.text()).toBe('请选择节点');
  expect(reported()).toEqual([]);
  expect(remembered()).toBe('12');
});
