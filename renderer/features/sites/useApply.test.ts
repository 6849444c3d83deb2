/*
 * Runs `useApply` against a stubbed API and fake timers, to show when the notice of pending
 * changes goes away and when the polling of a task ends. `replies` decides what each node answers
 * and `taskReads` counts the polls. `onPage` gives the composable a scope of its own, so that a
 * test can leave the page or change the node.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, shallowRef } from 'vue';
import { stubApi } from '@test/stub-api';
import { nodeBackend } from './backend';
import { useApply } from './useApply';

vi.mock('@/lib/feedback', async (original) => ({ ...(await original()), confirmed: async () => true }));
vi.mock('@/features/tasks/useTaskMonitor', () => ({ useTaskMonitor: () => ({ open: vi.fn() }) }));

/** The data of each node's paths; any other path is refused. */
let replies: Record<string, unknown>;
let taskReads: number;
stubApi({
  async transportHttp(nodeId, { path } = {}) {
    if (path === '/tasks/t') taskReads++;
    // The await lets an entry be a promise too, which holds a reply back until the test resolves
    // it.
    const data = await replies[`${nodeId}${path}`];
    return { status: 200, headers: {}, body: { success: data !== undefined, data } };
  },
});

beforeEach(() => {
  vi.useFakeTimers();
  replies = { '1/caddy/apply-state': { pending: true }, '1/caddy/apply': { taskId: 't' } };
  taskReads = 0;
});
afterEach(() => vi.useRealTimers());

function onPage() {
  const backend = shallowRef(nodeBackend(1));
  const page = effectScope();
  const apply = page.run(() => useApply(() => backend.value))!;
  return { apply, leave: () => page.stop(), changeNode: () => void (backend.value = nodeBackend(2)) };
}

// With the state undefined its reload is refused, and the notice stays away because `settle` has
// already set `pending` to false.
test.each([
  ['completed', { pending: false }, false],
  ['completed', undefined, false],
  ['completed', { pending: true }, true],
  ['failed', { pending: false }, true],
])('a task that ends %s, then the state %j: the notice shows: %s', async (status, state, pending) => {
  const { apply } = onPage();
  await apply.run();
  await vi.advanceTimersByTimeAsync(3000);
  // The first poll came at 3000 ms and found no task, which does not end the watch.
  expect([apply.pending, taskReads]).toEqual([true, 1]);

  Object.assign(replies, { '1/tasks/t': { status }, '1/caddy/apply-state': state });
  await vi.advanceTimersByTimeAsync(9000);
  // Nine more seconds have room for three polls, but the count rises only from 1 to 2, as a
  // finished task ends its watch.
  expect([apply.pending, taskReads]).toEqual([pending, 2]);
});

test.each(['leave', 'changeNode'] as const)(
  '%s ends a watch, and one whose apply has not replied yet',
  async (act) => {
    const page = onPage();
    await page.apply.run();
    let reply!: (data: unknown) => void;
    replies['1/caddy/apply'] = new Promise((resolve) => (reply = resolve));
    const second = page.apply.run();
    // No time passes here; the second apply just gets as far as its held request, while the first
    // one's watch has not polled yet.
    await vi.advanceTimersByTimeAsync(0);

    page[act]();
    reply({ taskId: 't' });
    await second;
    await vi.advanceTimersByTimeAsync(9000);
    expect([page.apply.pending, taskReads]).toEqual([false, 0]);
  },
);
