/*
 * Mounts the php tabs from the table of kinds and checks what they show, which toasts they raise
 * and what they send. openTab sets replies and empties sent and toasts; the stubbed transport then
 * answers from replies and keeps the last body of each route in sent. Tests change replies between
 * presses, so that the next request meets a new answer. The task monitor is shared by all tests,
 * which is why it is closed after each one.
 */
import { enableAutoUnmount, flushPromises, mount, type VueWrapper } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { stubApi } from '@test/stub-api';
import { ENV_KINDS } from '../kinds';
import { presetExtensions } from './presetExtensions';

/**
 * Hoisted because vi.mock moves above the imports, and its factory refers to this array.
 */
const toasts = vi.hoisted((): string[] => []);
// A toast becomes a string such as "error: 生效失败", and a confirmation resolves at once, as if the
// user had agreed.
vi.mock('element-plus', async (original) => ({
  ...(await original()),
  ElMessage: ({ type, message }: Record<string, string>) => toasts.push(`${type}: ${message}`),
  ElMessageBox: { confirm: async () => {} },
}));
enableAutoUnmount(afterEach);
afterEach(() => useTaskMonitor().close());

/** By method and subpath: the reply's data, the HTTP status of a refusal, or the bridge's failure. */
let replies: Record<string, object | number | null> = {};
let sent: Record<string, unknown> = {};
stubApi({
  async transportHttp(_nodeId, options) {
    // Turns "/php/a%20b/status" into "GET status", which also requires the container's name to be
    // encoded. A path without that prefix, such as /tasks/task, keeps its leading slash.
    const route = `${options!.method} ${options!.path!.replace('/php/a%20b/', '')}`;
    sent[route] = options!.body && JSON.parse(options!.body as string);
    // Looks for the key and not the value, so that null can be given as a reply's data. A route
    // that is not listed succeeds with an empty object.
    const reply = route in replies ? replies[route] : {};
    // An Error means that no reply came, a number that one came and refused. The php API tells
    // these apart through replyBehind.
    if (reply instanceof Error) throw reply;
    if (typeof reply === 'number') return { status: reply, headers: {}, body: { success: false } };
    return { status: 200, headers: {}, body: { success: true, data: reply } };
  },
});

async function openTab(name: string, given: typeof replies = {}) {
  // A copy, because tests assign to single routes and would otherwise change the object they
  // passed in.
  replies = { ...given };
  sent = {};
  toasts.length = 0;
  const kind = ENV_KINDS.find(({ id }) => id === 'php')!;
  const tab = mount(kind.tabs.find((listed) => listed.name === name)!.component, {
    props: { env: { kind, nodeId: '1', containerName: 'a b' } },
    global: { plugins: [ElementPlus] },
  });
  await flushPromises();
  return tab;
}

const button = (tab: VueWrapper, name: string) =>
  tab.findAll('button').find((found) => (found.attributes('aria-label') ?? found.text()) === name)!;
async function press(tab: VueWrapper, name: string) {
  await button(tab, name).trigger('click');
  await flushPromises();
}

const TIMED_OUT = new Error('请求节点 1 超时');

// The third row is a successful reply whose data is null, which counts as a failed read. The last
// one shows that a running state without any reply fails the whole load, which a refused one does
// not.
test.each([
  ['overview', { 'GET status': 404 }, '获取 PHP 状态失败'],
  ['performance', { 'GET config/php': 500 }, '读取配置失败'],
  ['extensions', { 'GET config/extensions': null }, '读取配置失败'],
  ['site', { 'GET site/status': TIMED_OUT }, TIMED_OUT.message],
])('%s: after %j the reason is all that shows, on a reload too', async (name, failing, reason) => {
  const tab = await openTab(name, failing);
  expect(tab.get('.scroller').text()).toBe(reason);
  replies = {};
  await press(tab, '刷新');
  expect(tab.text()).not.toContain(reason);
  replies = failing;
  // This failure follows a good load, whose content has to disappear again. The empty toasts show
  // that the reason is not raised as a message as well.
  await press(tab, '刷新');
  expect([tab.get('.scroller').text(), toasts]).toEqual([reason, []]);
});

test.each([
  ['performance', 'GET presets', /自定义|容器未运行/],
  ['extensions', 'GET status', /无已加载扩展/],
  ['site', 'GET site/status', /配置已生效|未生效|未加载/],
])('%s: nothing is claimed until %s has succeeded, and the form can be saved', async (name, route, claim) => {
  // A refused state is returned as a refusal instead of being thrown, so the document still loads
  // and its form works.
  const tab = await openTab(name, { [route]: 500 });
  expect(tab.text()).toContain('加载失败');
  expect(tab.text()).not.toMatch(claim);
  await press(tab, '保存配置');
  expect(toasts).toEqual(['success: 配置已保存，点击"保存并生效"让配置生效']);

  // The empty object is a state that was read, so the claim may appear. The 500 after it must not
  // remove the claim, since the last state read is kept.
  for (const reply of [{}, 500]) {
    replies[route] = reply;
    await press(tab, '刷新');
    expect(tab.text()).toMatch(claim);
    expect(tab.text()).not.toContain('加载失败');
  }
});

// The last column tells whether the apply request goes out: only a refused save prevents it. A 409
// means a busy agent just for the apply, while the save reports it like other refusals. The Error
// has no message, so the general text takes its place.
test.each([
  [{}, 'success: 配置已保存', true],
  [{ 'PUT config/php': 409 }, 'error: 保存配置失败', false],
  [{ 'POST apply/php': 409 }, 'warning: 已有任务进行中，请等待完成', true],
  [{ 'POST apply/php': 500 }, 'error: 生效失败', true],
  [{ 'POST apply/php': new Error() }, 'error: 操作失败', true],
])('an apply that meets %j ends with "%s"', async (given, toast, applied) => {
  const tab = await openTab('performance', { 'GET config/php': { timezone: 'Africa/Lagos' }, ...given });
  sent = {};
  await press(tab, '保存并生效');
  // The monitor stays hidden because no reply here carries a task.
  expect([toasts, useTaskMonitor().visible.value]).toEqual([[toast], false]);
  // The strict comparison tells a key that holds undefined from a missing one, so it proves that
  // the apply was sent, and without a body.
  expect(sent).toStrictEqual({
    'PUT config/php': {
      schemaVersion: 2,
      presetId: 'standard',
      displayErrors: false,
      timezone: 'Africa/Lagos',
    },
    ...(applied && { 'POST apply/php': undefined }),
  });
});

test('running values and the preview are named by the parameters, with their units', async () => {
  const tab = await openTab('performance', {
    'GET presets': {
      params: [
        { key: 'memory', name: '内存', unit: 'M' },
        { key: 'time', name: '时限', unit: 's' },
      ],
      presets: [{ id: 'standard', name: '标准', values: { time: 0 } }],
      currentValues: { time: 0, other: 7, memory: 128 },
    },
  });
  // Running values keep the order of currentValues, and the preview that of params. A running 0
  // shows as a dash but a preset's 0 as "0s"; "other" matches no parameter, so its key stands in
  // for a name, without a unit.
  expect(tab.text()).toMatch(/自定义\s*时限-s\s*other7\s*内存128M.*方案参数预览\s*内存-M\s*时限0s/s);
});

const REWRITING = { rewriteEnabled: true, allowOverride: 'All' };
// The stored " public " is trimmed and placed under /var/www/html, so it equals the running path,
// while the slash of "public/" remains and counts as a difference. With allowOverride at None, a
// rewrite does not count as running even if rewriteEnabled is true.
test.each([
  [{}, {}, false],
  [{ documentRoot: ' public ', rewrite: 1 }, { documentRoot: '/var/www/html/public', ...REWRITING }, false],
  [{ documentRoot: 'public/' }, { documentRoot: '/var/www/html/public' }, true],
  [{ rewrite: true }, { ...REWRITING, allowOverride: 'None' }, true],
  [{ rewrite: false }, REWRITING, true],
])('the site settings %j against the running %j differ: %s', async (stored, running, differs) => {
  const tab = await openTab('site', { 'GET config/site': stored, 'GET site/status': running });
  expect(tab.text()).toContain(differs ? '有未生效的更改' : '配置已生效');
  expect(button(tab, '保存并生效').element.disabled).toBe(!differs);
});

test('disabled extensions are trimmed and never repeated, and what the agent keeps goes back as it came', async () => {
  const desired = [{ name: 'gd', version: 2 }, 'zip'];
  const tab = await openTab('extensions', { 'GET config/extensions': { desired, disabled: null } });
  const form = tab.get('form[aria-label="禁用的扩展"]');
  // The first is added as xdebug, the blank one is ignored silently, and Xdebug is a separate
  // entry because case matters. The last is a duplicate: it raises the warning and stays in the
  // input.
  for (const typed of [' xdebug ', ' ', 'Xdebug', 'xdebug']) {
    await form.get('input').setValue(typed);
    await form.trigger('submit');
  }
  expect([toasts, form.get('input').element.value]).toEqual([['warning: 该扩展已在禁用列表中'], 'xdebug']);
  await press(tab, '保存配置');
  expect(sent['PUT config/extensions']).toEqual({
    schemaVersion: 1,
    desired,
    disabled: ['xdebug', 'Xdebug'],
    customSo: [],
  });
});

test('an installation keeps what was typed beside it, and what it installed is not overwritten', async () => {
  const tab = await openTab('extensions', { 'GET config/extensions': { desired: ['zip'] } });
  const form = tab.get('form[aria-label="禁用的扩展"]');
  await form.get('input').setValue('xdebug');
  await form.trigger('submit');
  // Opening and closing the monitor stands for an installation that ended, after which the tab
  // reads its document again. Neither the refusal nor the new document, with soap disabled, may
  // replace the typed xdebug.
  for (const reply of [500, { desired: ['zip', 'gd'], disabled: ['soap'] }]) {
    replies['GET config/extensions'] = reply;
    useTaskMonitor().visible.value = true;
    await flushPromises();
    useTaskMonitor().close();
    await flushPromises();
  }
  // No reload happens between this reply and the save, so redis can reach the request only if
  // saving reads the document again.
  replies['GET config/extensions'] = { desired: ['zip', 'gd', 'redis'] };
  await press(tab, '保存配置');
  expect(sent['PUT config/extensions']).toMatchObject({
    desired: ['zip', 'gd', 'redis'],
    disabled: ['xdebug'],
  });

  // A refresh that the user asks for does replace the form, here with a document that disables
  // nothing.
  await press(tab, '刷新');
  expect(tab.text()).not.toContain('xdebug');
});

test('a document root that was saved and never applied can be withdrawn', async () => {
  const tab = await openTab('site', { 'GET config/site': { documentRoot: 'public' } });
  await tab.get('input').setValue('');
  await press(tab, '保存配置');
  expect(sent['PUT config/site']).toEqual({ schemaVersion: 1, documentRoot: '', rewrite: false });
  // The running state names no document root, which agrees with the emptied form, although public
  // had been stored.
  expect(tab.text()).toContain('配置已生效');
  expect(button(tab, '保存配置').element.disabled).toBe(true);
});

test('the chosen extensions stay through a failed load, and come back when their installation fails', async () => {
  // Only setTimeout is faked, so that the wait before the task's status is read can be skipped
  // below.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const tab = await openTab('extensions');
  // Choosing zip a second time neither adds it again nor removes it.
  for (const id of ['zip', 'gd', 'zip']) {
    tab.getComponent({ name: 'ElSelect' }).vm.$emit('change', id);
    await flushPromises();
  }
  for (const reply of [500, {}]) {
    replies['GET config/extensions'] = reply;
    await press(tab, '刷新');
  }
  // The button is looked up by its count of two before each press, so the choices must outlast the
  // first three replies. Only the reply with a taskId clears them.
  for (const reply of [409, 500, {}, { taskId: 'task' }]) {
    replies['POST extensions/install'] = reply;
    await press(tab, '安装选中（2）');
  }
  expect(toasts).toEqual([
    'warning: 已有任务进行中，请等待完成',
    'error: 安装失败',
    'success: 安装任务已提交',
  ]);
  expect(sent['POST extensions/install']).toEqual({ extensions: ['zip', 'gd'] });
  expect(tab.text()).toContain('未选择扩展');

  replies['GET /tasks/task'] = { status: 'failed' };
  await vi.advanceTimersByTimeAsync(2000);
  expect(button(tab, '安装选中（2）').element.disabled).toBe(false);

  // Upper case names still match the presets, so the comparison ignores case.
  replies['GET status'] = { extensions: presetExtensions.map(({ id }) => id.toUpperCase()) };
  useTaskMonitor().close();
  await flushPromises();
  expect(tab.text()).toContain('所有预设扩展均已安装');
});

test('the ownership is read after a fix without a task, and never for a stopped container', async () => {
  const tab = await openTab('overview', {
    'GET status': { running: true, phpConfig: { display_errors: 'on' } },
    'GET permissions': { needsFix: true },
  });
  expect(tab.text()).toMatch(/内存限制\s*-.*显示错误\s*关闭/s);
  const ownership = () => tab.get('[aria-label="目录权限"]').text();
  // The fix answers without a task, so the permissions are read again at once. Their timeout shows
  // as the fixed text, because readPermissions replaces an error that has no reply behind it.
  replies['GET permissions'] = TIMED_OUT;
  await press(tab, '修复权限');
  expect(toasts).toEqual(['success: 权限修复完成']);
  expect(ownership()).toMatch(/^目录权限\s*获取权限信息失败$/);

  // The permissions would still time out if they were asked for, so the bare heading shows that
  // they were not.
  replies['GET status'] = { running: false };
  await press(tab, '刷新');
  expect(ownership()).toBe('目录权限');
});
