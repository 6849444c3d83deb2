/*
 * Mounts tabs from `ENV_KINDS` over a stubbed transport and checks what they show and send.
 * `openTab` sets the `replies`, mounts the tab and waits for its first reads; `press` clicks a
 * button and waits again. The stub looks into `replies` at each request, so a test can change an
 * answer between two reads. The last request body stays in `sent` for comparison.
 */
import { enableAutoUnmount, flushPromises, mount, type VueWrapper } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { afterEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { ENV_KINDS } from './kinds';

// Every question to the operator is answered with yes at once, so that a pressed button goes
// straight on to its request. The rest of the module stays real.
vi.mock('@/lib/feedback', async (original) => ({ ...(await original()), confirmed: async () => true }));
vi.mock('vue-router', () => ({ useRouter: vi.fn() }));
// Without this, tabs of earlier tests would stay mounted and go on reacting while the next test
// runs.
enableAutoUnmount(afterEach);

/** The data of the replies, by the last segment of the path; any other request is refused without a message. */
let replies: Record<string, unknown> = {};
let sent: unknown;
stubApi({
  async transportHttp(_nodeId, options) {
    const segment = options!.path!.split('/').at(-1)!;
    if (options!.body) sent = JSON.parse(options!.body as string);
    // `in` looks for the key, not the value: `status: null` is a success without data, while a
    // missing key is a refusal. Because the value is awaited, a test can give a promise that never
    // settles and so keep a request open.
    return { status: 200, headers: {}, body: { success: segment in replies, data: await replies[segment] } };
  },
});

async function openTab(kindId: string, name: string, given: typeof replies = {}) {
  replies = given;
  const kind = ENV_KINDS.find(({ id }) => id === kindId)!;
  const { component, props } = kind.tabs.find((tab) => tab.name === name)!;
  const tab = mount(component, {
    props: { env: { kind, nodeId: '1', containerName: 'web' }, ...props },
    global: { plugins: [ElementPlus] },
  });
  await flushPromises();
  return tab;
}

/**
 * The whole text has to match. With no such button the result is undefined, and `press` fails on
 * it.
 */
const button = (tab: VueWrapper, text: string) =>
  tab.findAll('button').find((found) => found.text() === text);
async function press(tab: VueWrapper, text: string) {
  await button(tab, text)!.trigger('click');
  await flushPromises();
}

test.each([
  ['nodejs', 'overview', '获取状态失败', /待初始化|初始化项目/],
  ['java', 'overview', '获取状态失败', /待初始化|初始化项目/],
  ['binary', 'overview', '获取状态失败', /使用镜像默认/],
  ['go', 'config', '获取配置失败', /保存/],
  ['java', 'config', '获取配置失败', /保存|未上传/],
  ['binary', 'config', '获取配置失败', /保存/],
  ['bun', 'project', '获取依赖列表失败', /尚无/],
  ['python', 'project', '获取依赖列表失败', /尚无|尚未|清单为空/],
  ['go', 'project', '获取项目状态失败', /无编译产物|请先初始化/],
])(
  '%s, %s: a refused or empty read is shown, and nothing is claimed or offered',
  async (kind, name, reason, claim) => {
    // The first round refuses every request; the second answers with success but holds null. Both
    // must lead to the same message, and neither may show text that takes missing data for a
    // state.
    for (const given of [{}, { status: null, config: null, inspect: null, packages: null }]) {
      const text = (await openTab(kind, name, given)).text();
      expect(text).toContain(reason);
      expect(text).not.toMatch(claim);
    }
  },
);

test('an initialisation that names no task has the status and the list read again', async () => {
  const tab = await openTab('python', 'overview', { status: { mode: 'custom' }, init: {} });
  // Changed after the first read, so the version and the managed mode can appear only if the
  // status is requested again.
  replies.status = { mode: 'managed', pythonVersion: '3.13.1' };
  await press(tab, '切换为托管模式');
  expect(tab.text()).toMatch(/Python 版本\s*3\.13\.1.*重启容器/s);
  expect(tab.emitted('data-changed')).toHaveLength(1);
});

test("a script's name reaches the start script as one word", async () => {
  // A plain name such as build:prod stays bare. The other holds a quote, a semicolon and a space,
  // so it is put in single quotes, and its own quote becomes '\'' (close, escaped quote, reopen).
  const scripts = { 'build:prod': 'vite build', "it's; reboot": 'true' };
  const tab = await openTab('nodejs', 'config', { config: { scripts } });
  const options = tab.findAllComponents({ name: 'ElOption' }).map((option) => option.props('value'));
  expect(options).toEqual(['npm run build:prod', String.raw`npm run 'it'\''s; reboot'`]);
});

/**
 * The base that each row below changes in a few members. Its 1536 bytes are shown as 1.5KB.
 */
const READY = { mode: 'managed', running: true, deployState: 'ready', appJarSize: 1536 };
// A row holds the changed members, the type of the alert, a pattern that the text must match and
// one that it must not. With the `s` flag `.*` also crosses line breaks, so those patterns check
// the order of the parts too.
test.each([
  [{ exitCode: 1 }, 'success', /已就绪\s*1\.5KB，更新于 昨天.*线程 Dump/s, /退出原因/],
  [{ running: false }, 'warning', /已停止/, /退出原因|线程 Dump/],
  [
    { running: false, oomKilled: true, message: '已退出' },
    'error',
    /OOM 终止.*容器内存不足.*已退出/s,
    /容器已托管/,
  ],
  [
    { running: false, exitCode: 1, deployState: 'missing' },
    'warning',
    /等待部署\s*退出原因\s*退出码 1/,
    /1\.5KB/,
  ],
  [{ deployState: 'other' }, 'warning', /部署状态\s*-/, /1\.5KB|线程 Dump/],
  [{ mode: 'custom', running: false, exitCode: 2 }, 'info', /退出码 2.*切换为托管模式/s, /部署状态|生效/],
])('Java, ready but for %j', async (status, noteType, shown, absent) => {
  const tab = await openTab('java', 'overview', {
    status: { ...READY, ...status },
    config: { appJarModTime: '昨天' },
  });
  expect(tab.get('.el-alert').classes()).toContain(`el-alert--${noteType}`);
  expect(tab.text()).toMatch(shown);
  expect(tab.text()).not.toMatch(absent);
});

test('a heap count stays busy when a thread dump ends before it', async () => {
  // The `jmap` reply never comes, so its button has to stay disabled, while `jstack` is answered
  // at once with nothing to print.
  const tab = await openTab('java', 'overview', { status: READY, jmap: new Promise(() => {}), jstack: {} });
  await press(tab, '堆对象统计');
  await press(tab, '线程 Dump');
  // The tab is mounted outside the document, so text found here was rendered into the body itself.
  expect(document.body.textContent).toContain('(无输出)');
  expect(['堆对象统计', '线程 Dump'].map((text) => button(tab, text)!.element.disabled)).toEqual([
    true,
    false,
  ]);
});

// 2, 72 and 100 must go back exactly as stored although the operator never touched them; a stored
// 0 is sent as 70.
test.each([
  [2, 2],
  [72, 72],
  [100, 100],
  [0, 70],
])('a stored memory percentage of %i goes back as %i while it is not moved', async (stored, memPercent) => {
  const tab = await openTab('java', 'config', { config: { memPercent: stored }, jvm: {} });
  expect(button(tab, '保存')!.element.disabled).toBe(true);
  // Another field is edited to make the form dirty and enable the button. Its outer spaces must be
  // gone from the request.
  await tab.get('[placeholder^="如 -XX"]').setValue(' -Xss512k ');
  await press(tab, '保存');
  expect(sent).toEqual({ memPercent, timezone: 'Asia/Shanghai', extraOpts: '-Xss512k' });
  expect(button(tab, '保存')!.element.disabled).toBe(true);
});
