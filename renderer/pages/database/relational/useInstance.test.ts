import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { useRestart } from '@/features/containers/lifecycle';
import { toast } from '@/lib/feedback';
import { stubApi } from '@test/stub-api';
import { MYSQL, POSTGRES, type Engine } from './engines';
import { chooseInstance, POLL_INTERVAL, POLL_MAX_TIMES } from './instanceCheck';
import { resetSuperuser } from './settings/resetSuperuser';
import { useInstance } from './useInstance';

vi.mock('@/features/tasks/useTaskMonitor', () => ({ useTaskMonitor: () => ({ open() {} }) }));

const good = (data?: unknown) => ({ success: true, data });
const refused = () => ({ success: false, message: '节点拒绝' });
const silent = () => Promise.reject(new Error('请求节点 1 超时'));
const ready = { running: true, authValid: true, reachable: true };
const starting = { running: true, authState: 'starting', reachable: false };
const entry = (name: string, running = true, exists = true) => ({ name, exists, running });

/** By the last segment of the path. */
let replies: Record<string, (body: { password?: string }) => unknown>;
let requests: string[];
let stored: string;
let isLocked: boolean;
const errors = vi.spyOn(toast, 'error').mockImplementation(() => {});
const warnings = vi.spyOn(toast, 'warning').mockImplementation(() => {});
vi.spyOn(toast, 'success').mockImplementation(() => {});

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  requests = [];
  stored = 'old-password';
  isLocked = false;
  replies = {
    discover: () => good({ containers: [entry('mysql8'), entry('mysql5')] }),
    inspect: () => good({}),
    status: () => good(ready),
    databases: () => good([{ dbName: 'shop' }]),
    'reset-root': () => good({ taskId: 'task' }),
  };
  const whenUnlocked = <Result>(result: () => Result) =>
    isLocked ? Promise.reject(new Error('加密已锁定')) : Promise.resolve(result() as never);
  stubApi({
    async transportHttp(_, { path = '', body } = {}) {
      requests.push(path);
      const reply = await replies[path.split('/').at(-1)!]!(JSON.parse(String(body ?? '{}')));
      return { status: 200, headers: {}, body: reply };
    },
    serviceCredFindByContainer: () => whenUnlocked(() => ({ password: stored })),
    serviceCredUpsert: ({ password }) => whenUnlocked(() => (stored = password)),
  });
});
afterEach(() => void vi.useRealTimers());

async function openPage(engine: Engine = MYSQL) {
  const scope = effectScope();
  const page = scope.run(() => useInstance(engine))!;
  onTestFinished(() => scope.stop());
  await page.selectNode('1');
  return { ...page, leave: () => scope.stop() };
}
const statusReads = () => requests.filter((path) => path.endsWith('/status')).length;

test.each([
  [[entry('mysql9'), entry('mysql8')], 'mysql8'],
  [[entry('mysql8', false), entry('mysql5')], 'mysql5'],
  [[entry('mysql9', false), entry('mysql8', false)], 'mysql8'],
  [[entry('mysql8', false, false), entry('mysql5', false)], 'mysql5'],
  [[entry('mysql8', false, false)], ''],
])('of %j, "%s" is chosen', (found, chosen) => {
  expect(chooseInstance(MYSQL, found)).toBe(chosen);
});

test.each<[string, () => unknown, string]>([
  ['no container', () => (replies.discover = () => good()), 'noContainer'],
  ['a refused inspect', () => (replies.inspect = refused), 'containerStopped'],
  [
    'an inspect that says stopped',
    () => (replies.inspect = () => good({ running: false })),
    'containerStopped',
  ],
  ['no stored password', () => (stored = ''), 'noCredential'],
  ['a wrong password', () => (replies.status = () => good({ running: true })), 'authFailed'],
])('%s is a finding, after which nothing more is sent', async (_, arrange, phase) => {
  arrange();
  const page = await openPage();
  await vi.advanceTimersByTimeAsync(3 * POLL_INTERVAL);
  expect(page.phase.value).toBe(phase);
  expect(statusReads()).toBe(phase === 'authFailed' ? 1 : 0);
  expect(errors).not.toHaveBeenCalled();
});

test.each<[Engine, () => unknown, string, boolean]>([
  [POSTGRES, () => (replies.discover = refused), '节点拒绝，可能是被控节点尚未更新', true],
  [MYSQL, () => (replies.inspect = silent), '请求节点 1 超时', true],
  [MYSQL, () => (isLocked = true), '加密已锁定', true],
  [MYSQL, () => (replies.status = silent), '请求节点 1 超时', true],
  [POSTGRES, () => (replies.status = refused), '节点拒绝', false],
])('failure %# is told as one, and can be retried', async (engine, arrange, reason, isToast) => {
  const sound = { ...replies };
  arrange();
  const page = await openPage(engine);
  expect([page.phase.value, page.failureReason.value]).toEqual(['failed', reason]);
  expect(errors.mock.calls).toEqual(isToast ? [[reason]] : []);

  [replies, isLocked] = [sound, false];
  await page.retry();
  expect(page.databases.data.value).toHaveLength(1);
});

test('polls end at their limit, toward which manual ones count, and with the page', async () => {
  replies.status = () => good(starting);
  const page = await openPage();
  await page.pollStatus();
  await vi.advanceTimersByTimeAsync(2 * POLL_MAX_TIMES * POLL_INTERVAL);
  expect([page.phase.value, statusReads()]).toEqual(['mysqldStarting', 1 + POLL_MAX_TIMES]);

  await page.refresh();
  const instance = page.instance.value;
  page.leave();
  requests = [];
  await page.checkIfShown(instance);
  await vi.advanceTimersByTimeAsync(POLL_INTERVAL);
  expect(requests).toEqual([]);
});

/** Holds the next request of a kind; the returned function sends its reply. */
function hold(kind: string) {
  const usual = replies[kind]!;
  let release: (reply: unknown) => void;
  const held = new Promise((resolve) => (release = resolve));
  replies[kind] = () => ((replies[kind] = usual), held);
  return async (reply: unknown) => {
    release(reply);
    await vi.advanceTimersByTimeAsync(0);
  };
}

test('a poll that was overtaken, or belongs to another version, changes nothing', async () => {
  replies.status = () => good(starting);
  const page = await openPage();
  const forMysql8 = hold('status');
  void page.pollStatus();
  await page.selectContainer('mysql5');
  await forMysql8(good(ready));
  expect(page.phase.value).toBe('mysqldStarting');

  replies.status = () => good(ready);
  const overtaken = hold('status');
  await vi.advanceTimersByTimeAsync(2 * POLL_INTERVAL);
  await overtaken(good(starting));
  expect(page.phase.value).toBe('ready');
});

test('a restart starts the container that it stopped, whichever is chosen meanwhile', async () => {
  const page = await openPage();
  replies.start = good;
  const stopped = hold('stop');
  void useRestart('MySQL', page.checkIfShown).run(page.instance.value);
  await page.selectContainer('mysql5');
  requests = [];
  await stopped(good());
  expect(requests).toEqual(['/containers/mysql8/start']);
});

const instance = { engine: 'mysql', nodeId: '1', container: 'mysql8', password: 'old-password' } as const;
const task = (status: string) => () => good({ status });
const accepting = (right: string) => (body: { password?: string }) =>
  good({ running: true, authValid: body.password === right });

test.each([
  ['completed', task('completed'), 'new-password'],
  ['failed', task('failed'), 'old-password'],
  ['lost', refused, 'old-password'],
  ['cancelled too late', task('cancelled'), 'new-password'],
])('after a reset that was %s, the password that works is the stored one', async (_, end, working) => {
  replies.task = silent;
  await resetSuperuser(MYSQL, instance, 'new-password');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(stored).toBe('new-password');

  replies.task = end;
  for (const status of [() => good({ running: false }), silent, () => good(starting), accepting(working)]) {
    replies.status = status;
    await vi.advanceTimersByTimeAsync(POLL_INTERVAL);
  }
  expect(stored).toBe(working);
  expect(warnings).toHaveBeenCalledTimes(working === 'old-password' ? 1 : 0);
});

test.each([
  ['failed', 'completed', 'second-password'],
  ['completed', 'failed', 'first-password'],
  ['failed', 'failed', 'old-password'],
])('of two overlapping resets, %s and %s, %s stays', async (firstEnd, secondEnd, working) => {
  for (const taskId of ['first', 'second']) {
    replies['reset-root'] = () => good({ taskId });
    await resetSuperuser(MYSQL, instance, `${taskId}-password`);
  }
  Object.assign(replies, { first: task(firstEnd), second: task(secondEnd), status: accepting(working) });
  await vi.advanceTimersByTimeAsync(POLL_INTERVAL);
  expect(stored).toBe(working);
});

test('a password that works outlasts failed resets, whatever the page reads between them', async () => {
  replies.status = accepting('old-password');
  await openPage();
  const sent: unknown[] = [];
  replies['reset-root'] = (body) => (sent.push(body), good({ taskId: 'task' }));
  replies.task = silent;
  for (const password of ['first-password', 'second-password', 'third-password']) {
    // A stopped server's password is in the store alone.
    const read = password === 'third-password' ? '' : stored;
    await resetSuperuser(MYSQL, { ...instance, password: read }, password);
    expect(sent.at(-1)).toEqual({ oldPassword: 'old-password', newPassword: password });
    (await openPage()).leave();
  }

  replies.task = task('failed');
  await vi.advanceTimersByTimeAsync(POLL_INTERVAL);
  expect(stored).toBe('old-password');
});

test('a reset without a task stores nothing, and a password that cannot be stored is reported', async () => {
  replies['reset-root'] = () => good({});
  await expect(resetSuperuser(MYSQL, instance, 'new-password')).rejects.toThrow('重置失败');
  expect(stored).toBe('old-password');

  replies['reset-postgres'] = good;
  isLocked = true;
  expect(await resetSuperuser(POSTGRES, { ...instance, engine: 'pg' }, 'new-password')).toBe(false);
  expect(errors).toHaveBeenCalledWith('新密码未能保存到本机，请自行记录：加密已锁定');
});
