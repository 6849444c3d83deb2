/*
 * Checks when an unanswered stop or restart leads to the offer of force, and whether accepting the
 * offer sends a second change. The stubbed transport answers a PUT with a task and other requests
 * with a status, so a case steers the composable through that status and the faked clock. The
 * question is a spy that declines unless a test overrides it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { effectScope, ref } from 'vue';
import * as feedback from '@/lib/feedback';
import { stubApi } from '@test/stub-api';
import { useStateChange } from './useStateChange';

const transportHttp = vi.fn();
stubApi({ transportHttp });
const good = (data: object) => ({ status: 200, headers: {}, body: { success: true, data } });
const confirmed = vi.spyOn(feedback, 'confirmed').mockResolvedValue(false);
vi.useFakeTimers();
afterEach(() => vi.clearAllMocks());

test.each([
  ['a stop that does not end', 'stop', 'running', '1', 1],
  ['a stop that has failed', 'stop', 'failed', '1', 1],
  ['a stop that has ended', 'stop', 'completed', '1', 0],
  ['a stop that was taken back', 'stop', 'cancelled', '1', 0],
  ['a stop of a node that is no longer shown', 'stop', 'running', '2', 0],
  ['a start that does not end', 'start', 'running', '1', 0],
] as const)('after %s, force is offered or not', async (_case, action, status, shownNode, offers) => {
  transportHttp.mockImplementation(async (_node, { method }) =>
    good(method === 'PUT' ? { taskId: 'task' } : { status }),
  );
  const nodeId = ref('1');
  const scope = effectScope();
  const change = scope.run(() => useStateChange((instance) => instance.nodeId === nodeId.value))!;
  await change.run({ nodeId: '1', name: 'win' }, action);
  // Switched after the request was submitted, so the case with node 2 shows that isShown is asked
  // at the moment of the offer, not at the start.
  nodeId.value = shownNode;
  await vi.advanceTimersByTimeAsync(29_000);
  // At 29 seconds the patience of 30 has not run out, so only a task that has already failed can
  // have raised the question. The next two seconds take the clock past it.
  expect(confirmed).toHaveBeenCalledTimes(status === 'failed' ? offers : 0);
  await vi.advanceTimersByTimeAsync(2000);
  expect(confirmed).toHaveBeenCalledTimes(offers);
  scope.stop();
});

// The last column counts PUT requests: one is the restart alone, two means that the forced restart
// followed.
test.each([
  ['has restarted while the question was open', 'completed', 1],
  ['still ignores the request', 'running', 2],
])('an instance that %s is cut off or not', async (_case, status, changes) => {
  let current = 'running';
  transportHttp.mockImplementation(async (_node, { method }) =>
    good(method === 'PUT' ? { taskId: 'task' } : { status: current }),
  );
  // Plays an operator who takes five seconds to agree. The status switches first, so that the
  // task's end can be noticed while the question is still open; a completed restart must then not
  // be forced despite the yes.
  confirmed.mockImplementationOnce(async () => {
    current = status;
    await vi.advanceTimersByTimeAsync(5000);
    return true;
  });
  const scope = effectScope();
  await scope.run(() => useStateChange())!.run({ nodeId: '1', name: 'win' }, 'restart');
  // Runs past the patience, so that the question has been asked and answered before the requests
  // are counted.
  await vi.advanceTimersByTimeAsync(40_000);
  expect(transportHttp.mock.calls.filter(([, { method }]) => method === 'PUT')).toHaveLength(changes);
  scope.stop();
});
