/*
 * Mounts the node picker on a stubbed node list and checks which nodes it reports, what it
 * remembers in localStorage and how it reacts when the list changes. A test sets the list, starts
 * a picker, then triggers a click or a change notice and flushes the promises before looking. The
 * picker's events, the page restart and the toasts are the observed results.
 */
import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { createPinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { NODE_TYPE } from '@bridge/node';
import { toast } from '@/lib/feedback';
import { stubApi } from '@test/stub-api';
import NodeSelector from './NodeSelector.vue';

const restart = vi.hoisted(() => vi.fn());
vi.mock('@/composables/useRouteQuery', () => ({ usePageRestart: () => restart }));

const nodeTypes = vi.fn();
/** Tells the window that nodes have changed. */
let announce: () => void;
// Keeps the listener that was registered last, so announce reaches the picker started most
// recently.
stubApi({
  nodeTypes,
  nodeOnChanged(listener) {
    announce = listener;
    return () => {};
  },
});

const web = { id: 3, type: '1', address: '10.0.0.3:3008', remark: 'web' };
const nameless = { id: 12, type: '1', address: '10.0.0.12:3008', remark: '' };
const host = { id: 1, type: '4', address: '10.0.0.1:3008', remark: 'host' };

beforeEach(() => {
  localStorage.clear();
  restart.mockClear();
  nodeTypes.mockResolvedValue([nameless, host, web]);
});

/**
 * Each start gets a new Pinia, so only localStorage carries a choice from one picker to the next.
 */
async function start(props: Partial<InstanceType<typeof NodeSelector>['$props']> = {}) {
  const picker = mount(NodeSelector, {
    props: { nodeType: NODE_TYPE.general, ...props },
    global: { plugins: [ElementPlus, createPinia()], stubs: { MissingOwnerLink: true } },
  });
  await flushPromises();
  return {
    picker,
    reported: () => (picker.emitted('node-selected') ?? []).map(([node]) => (node as { id: string }).id),
  };
}
const remembered = (key = '1') => localStorage.getItem(`selected_node_id_type_${key}`);

test('starts with the wished node, else the remembered one, else the lowest id of its types', async () => {
  // Node 3 wins although 12 is listed first and, compared as text, "12" would sort before "3".
  // Node 1 is lower still but has type 4.
  expect((await start()).reported()).toEqual(['3']);
  expect(remembered()).toBe('3');

  expect((await start({ initialNodeId: 12 })).reported()).toEqual(['12']);
  // Node 12 comes from the choice remembered one line above; without it the lowest id, 3, would be
  // reported.
  expect((await start({ initialNodeId: 1 })).reported(), 'a node of another type').toEqual(['12']);
  // A set of types has its own storage key, so the 12 remembered for type 1 does not count here.
  expect((await start({ nodeType: [1, 4] })).reported()).toEqual(['1']);
  expect(remembered('1_4')).toBe('1');
});

test('a remembered node that is gone gives way to another, or to none when the page wants a choice', async () => {
  localStorage.setItem('selected_node_id_type_1', '99');
  expect((await start({ autoSelect: false })).reported()).toEqual([]);
  expect(remembered()).toBeNull();

  // The list changes only after the start, so the picker first reports 3 and gives it up when the
  // button reads the list again.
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
  // A failed read does not show that node 12 is gone, so forgetting it would lose a choice that
  // may still be good.
  expect(remembered()).toBe('12');
});

// Columns are the changed list, all reported ids, the number of restarts and the end of the
// warning. A node counts as the same server while id, type and address match, so a new name alone
// causes neither warning nor restart.
test.each([
  ['a new name', [{ ...web, remark: 'shop' }, nameless], ['3'], 0, undefined],
  ['another address', [{ ...web, address: '10.0.0.9:3008' }, nameless], ['3'], 1, '页面已重新载入'],
  [
    'a type that the page does not accept',
    [{ ...web, type: '2' }, nameless],
    ['3', '12'],
    0,
    '已切换到“节点 12”',
  ],
  ['a deletion', [nameless], ['3', '12'], 0, '已切换到“节点 12”'],
  ['no node left', [], ['3'], 1, '页面已重新载入'],
])('%s reaches the page once', async (_, changed, reports, restarts, told) => {
  const warning = vi.spyOn(toast, 'warning').mockReset();
  const { reported } = await start();
  nodeTypes.mockResolvedValue(changed);
  announce();
  await flushPromises();
  expect(reported()).toEqual(reports);
  expect(restart).toHaveBeenCalledTimes(restarts);
  // The warning names the node as it was before the change, since the new list may no longer hold
  // it.
  expect(warning.mock.calls).toEqual(told ? [[`节点“web (3)”已变更或被移除，${told}`]] : []);
});

test('a page without a node gets the first one that is added', async () => {
  nodeTypes.mockResolvedValue([]);
  const { reported } = await start();
  nodeTypes.mockResolvedValue([web]);
  announce();
  await flushPromises();
  expect(reported()).toEqual(['3']);
});
