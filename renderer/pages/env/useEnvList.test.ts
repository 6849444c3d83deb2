/*
 * Runs `useEnvList` for the kind `bun` without a component and checks when `legacyAgent` changes.
 * The stub answers the container listing itself and passes every other request, such as a status
 * probe or an initialisation, to `otherRequests`, where each test sets the reply. Replies held
 * open show what happens when they come after another node was chosen.
 */
import { flushPromises } from '@vue/test-utils';
import { expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { ENV_KINDS } from './kinds';
import { useEnvList } from './useEnvList';

vi.mock('@/lib/feedback', async (original) => ({ ...(await original()), confirmed: async () => true }));

/**
 * Stands for an agent that does not know the path: a 404 whose body is a bare string, not an
 * object with `success`.
 */
const OLD_AGENT = { status: 404, body: 'NDA0' };
const good = (data?: object) => ({ status: 200, body: { success: true, data } });

const otherRequests = vi.fn();
/**
 * Read at each listing, so a test can leave the node without a container of the kind.
 */
let labelled = 'bun';
stubApi({
  transportHttp: async (nodeId, options) =>
    options?.path === '/containers'
      ? good({ containers: [{ name: 'plain' }, { name: 'a b', labels: { 'kvr.kind': labelled } }] })
      : otherRequests(nodeId, options?.path),
});

const bunList = () => useEnvList(ENV_KINDS.find(({ id }) => id === 'bun')!);

test('only a reply to the probe, or having nothing to probe, changes whether the agent counts as too old', async () => {
  const { selectNode, list, legacyAgent, containers } = bunList();
  otherRequests.mockResolvedValue(OLD_AGENT);
  await selectNode('1');
  // `selectNode` waits for the list but not for the probe that the new list starts.
  await flushPromises();
  expect(otherRequests).toHaveBeenLastCalledWith(1, '/bun/a%20b/status');
  expect(legacyAgent.value).toBe(true);

  async function afterLoad() {
    await list.load();
    await flushPromises();
    return legacyAgent.value;
  }
  // The probe gets no reply, so the flag keeps its former true, and the container stays listed.
  otherRequests.mockRejectedValueOnce(new Error('请求节点 1 超时'));
  expect([await afterLoad(), containers.value.length]).toEqual([true, 1]);
  // Also a 404, but with the agent's own kind of body, so it does not count as too old.
  otherRequests.mockResolvedValueOnce({ status: 404, body: { success: false } });
  expect(await afterLoad()).toBe(false);
  expect(await afterLoad()).toBe(true);
  labelled = 'golang';
  expect(await afterLoad()).toBe(false);
  // The variable is shared by the whole module, and later tests need the container again.
  labelled = 'bun';
});

test('the containers are there before the first one has told its status, and a late status changes nothing', async () => {
  const { selectNode, containers, legacyAgent } = bunList();
  let reply!: (result: object) => void;
  otherRequests.mockReturnValueOnce(new Promise((resolve) => (reply = resolve)));
  await selectNode('1');
  expect(containers.value).toHaveLength(1);

  otherRequests.mockResolvedValue(good());
  await selectNode('2');
  // Node 1 answers its probe after the list of node 2 has replaced its own, so the answer is
  // dropped.
  reply(OLD_AGENT);
  await flushPromises();
  expect(legacyAgent.value).toBe(false);
});

test.each([
  ['1', true],
  ['2', false],
])(
  'an old node 1 that refuses the initialisation while node %s is shown locks the cards: %s',
  async (node, locked) => {
    const { selectNode, containers, initContainer, initialisingName, legacyAgent } = bunList();
    otherRequests.mockResolvedValue(good());
    await selectNode('1');

    let reply!: (result: object) => void;
    otherRequests.mockReturnValueOnce(new Promise((resolve) => (reply = resolve)));
    const initialised = initContainer(containers.value[0]!);
    // Lets the confirmation pass and the request go out before the node changes.
    await flushPromises();
    await selectNode(node);
    expect(initialisingName.value).toBe(locked ? 'a b' : undefined);

    reply(OLD_AGENT);
    await initialised;
    expect(legacyAgent.value).toBe(locked);
  },
);
