/*
 * Checks which replies `useRemote` accepts, using a server whose promises the test settles by hand
 * in whatever order it needs. Each request is recorded in `asked` in call order, the one made on
 * creation first, so an index stands for one particular request. After settling one, a test waits
 * for `settled` before it looks at the refs.
 */
import { expect, test, vi } from 'vitest';
import { effectScope, ref } from 'vue';
import { useRemote } from './useRemote';

/** Answers come when the test says so, in any order. */
function slowServer() {
  const asked: { owner: string; answer: (data: string) => void; refuse: (reason: Error) => void }[] = [];
  const read = (owner: string) =>
    new Promise<string>((answer, refuse) => void asked.push({ owner, answer, refuse }));
  return { asked, read };
}
/**
 * A timer callback runs after the pending promise callbacks, so the `finally` of a load is done by
 * then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test('a change of owner empties the view at once and the former owner is never heard again', async () => {
  const server = slowServer();
  const node = ref('1');
  const containers = useRemote(() => node.value, server.read);
  server.asked[0]!.answer('of node 1');
  await settled();
  expect(containers.data.value).toBe('of node 1');

  void containers.load();
  // The watcher is synchronous: this assignment clears the data and sends request 2 before the
  // next line runs.
  node.value = '2';
  expect(containers.data.value).toBeUndefined();
  expect(containers.loading.value).toBe(true);

  server.asked[1]!.answer('of node 1, late');
  await settled();
  expect(containers.data.value).toBeUndefined();
  expect(containers.loading.value).toBe(true);

  server.asked[2]!.answer('of node 2');
  await settled();
  expect(containers.data.value).toBe('of node 2');
  expect(containers.loading.value).toBe(false);
});

test('of two requests for one owner only the newest counts, whichever answers last', async () => {
  const server = slowServer();
  const list = useRemote(() => 'node', server.read);
  void list.load();
  server.asked[1]!.answer('new');
  await settled();
  // The reload raised `newest`, so this older failure is dropped before it can set `error`.
  server.asked[0]!.refuse(new Error('节点超时'));
  await settled();
  expect(list.data.value).toBe('new');
  expect(list.error.value).toBe('');
});

test('a failure says why, keeps what was shown, and goes away with the next answer', async () => {
  const server = slowServer();
  const onFailure = vi.fn();
  const list = useRemote(() => 'node', server.read, { failed: '读取失败', onFailure });
  server.asked[0]!.answer('first');
  await settled();

  void list.load();
  server.asked[1]!.refuse(new Error("Error invoking remote method 'transport:http': Error: 请求节点 1 超时"));
  await settled();
  expect([list.data.value, list.error.value]).toEqual(['first', '请求节点 1 超时']);
  expect(onFailure).toHaveBeenCalledExactlyOnceWith('请求节点 1 超时', expect.any(Error));

  void list.load();
  server.asked[2]!.answer('second');
  await settled();
  expect([list.data.value, list.error.value]).toEqual(['second', '']);
});

test('without an owner nothing is asked, and an answer after the component has gone changes nothing', async () => {
  const server = slowServer();
  const folder = ref<string | null>(null);
  const scope = effectScope();
  const files = scope.run(() => useRemote(() => folder.value, server.read))!;
  expect(server.asked).toHaveLength(0);

  folder.value = '/etc';
  scope.stop();
  // Setting the folder sent this request, but the stop raised `newest`, so its answer no longer
  // counts.
  server.asked[0]!.answer('hosts');
  await settled();
  expect(files.data.value).toBeUndefined();
  // The task monitor, closed on another page, still calls the page that opened it.
  await files.load();
  // `load` sets `loading` first, and the `clear` of an ended scope takes it back without asking
  // the server.
  expect([server.asked.length, files.loading.value]).toEqual([1, false]);
});
