/*
 * Opens the toolbox of simulated nodes in one app and works with its cards for the hosts file,
 * services, swap and clock, and with its terminal. What the page shows is compared with what the
 * peers hold: their hosts files on disk, the calls they received and their open sockets. Faults on
 * a peer delay, refuse or cut its answers, to see that nothing read from one node appears under
 * another. App and nodes are shared, so the tests close their dialogs and clear their faults
 * before the next one starts.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { movesWindow } from './drag-regions';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let first: FleetPeer;
let second: FleetPeer;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  first = await fleet.startNode(1, { remark: '甲' });
  second = await fleet.startNode(2, { remark: '乙' });
  await fleet.startNode(3, { remark: '丙', type: '4' });
  await app.visit('/node/list');
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const toolbox = () => page.getByRole('dialog', { name: '节点操作' });
const card = (title: string) => toolbox().locator('.el-card').filter({ hasText: title });
/**
 * Reads the peer's file from disk, so the comparison does not depend on what the app says it
 * saved.
 */
const hostsOf = (node: FleetPeer) => readFileSync(join(node.root, 'hosts'), 'utf8');
const asked = (node: FleetPeer, method: string) => node.calls.filter((call) => call.method === method);

async function openToolbox(remark: string) {
  await page.getByRole('row').filter({ hasText: remark }).getByRole('button', { name: '工具箱' }).click();
  await toolbox().waitFor();
}
async function closeToolbox() {
  await page.keyboard.press('Escape');
  // Waits until the dialog is gone, so that the next row's button is not covered and the next
  // toolbox is not mistaken for this one.
  await toolbox().waitFor({ state: 'hidden' });
}

test('the hosts file of one node never reaches another', async () => {
  const editor = page.getByLabel('/etc/hosts');
  const save = card('/etc/hosts').getByRole('button', { name: '保存' });
  // The first node's answer stays out until the second node's toolbox is open. The second one
  // refuses, so that any text in the editor could only come from the first.
  const late = first.faults.hold('/hosts');
  second.faults.set('/hosts', { refuse: '磁盘只读' });
  const untouched = hostsOf(second);

  await openToolbox('甲');
  await closeToolbox();
  await openToolbox('乙');
  await card('/etc/hosts').getByText('磁盘只读').waitFor();
  await late.release();
  await app.settled();
  expect(await editor.inputValue()).toBe('');
  // Nothing was read, so saving must be impossible: the empty editor would otherwise replace the
  // node's whole file.
  expect(await save.isDisabled()).toBe(true);

  second.faults.clear();
  await card('/etc/hosts').getByRole('button', { name: '读取' }).click();
  await expect.poll(() => editor.inputValue()).toBe(untouched);
  await editor.fill(`${untouched}10.0.0.9\t数据库\n`);
  await save.click();
  await app.shows('/etc/hosts 已更新');
  expect(hostsOf(second)).toBe(`${untouched}10.0.0.9\t数据库\n`);
  // The calls are kept by each peer, so an empty list shows that the save did not go to the node
  // that was opened first.
  expect(asked(first, 'POST')).toEqual([]);
  await closeToolbox();
  first.faults.clear();
});

test('what was read at one address is not there at the next', async () => {
  const addressOf = (id: number) => page.evaluate(async (id) => (await api.nodeGet(id))!.address, id);
  const moveFirst = (value: string) =>
    page.evaluate((value) => api.nodeUpdate({ id: 1, field: 'address', value }), value);
  const former = await addressOf(1);
  const editor = page.getByLabel('/etc/hosts');
  await openToolbox('甲');
  await expect.poll(() => editor.inputValue()).toBe(hostsOf(first));
  // Left unsaved on purpose. This draft belongs to the old address and must not turn up at the new
  // one.
  await editor.fill('10.0.0.7\t生产库\n');
  await closeToolbox();

  // Node 1 now leads to the second peer, whose refusal keeps the editor from being filled by a
  // fresh read.
  await moveFirst(await addressOf(2));
  await app.settled();
  second.faults.set('/hosts', { refuse: '磁盘只读' });
  await openToolbox('甲');
  await card('/etc/hosts').getByText('磁盘只读').waitFor();
  expect(await editor.inputValue()).toBe('');
  expect(await card('/etc/hosts').getByRole('button', { name: '保存' }).isDisabled()).toBe(true);
  second.faults.clear();

  // This time the address changes while the toolbox is open, and the dialog must close by itself.
  await moveFirst(former);
  await app.shows('节点 1 已变更或被移除，窗口已关闭');
  await toolbox().waitFor({ state: 'hidden' });
});

// Each row holds a name, the fault, and the messages expected on the hosts card and on the clock
// card. The failing row has patterns because only the beginning of its message is fixed.
test.each([
  [
    'old',
    { missing: true },
    '读取 /etc/hosts 失败：当前被控版本较低，请先升级被控程序',
    /^当前被控版本较低，暂不支持时间校准/,
  ],
  ['refusing', { refuse: '磁盘只读', status: 500 }, '磁盘只读', '磁盘只读'],
  ['failing', { cut: true }, /^请求节点 1 失败: /, /^请求节点 1 失败: /],
])('says what is wrong with a node that is %s', async (_, fault, hosts, clock) => {
  first.faults.set('/', fault);
  await openToolbox('甲');
  await card('/etc/hosts').getByText(hosts).waitFor();
  await card('时间校准').getByRole('button', { name: '刷新' }).click();
  await card('时间校准').getByText(clock).waitFor();
  // A state that could not be read must not be shown as a stopped service.
  expect(await card('Docker 服务').getByText('已停止').count()).toBe(0);
  await closeToolbox();
  first.faults.clear();
});

test('services, swap and clock are put in order', async () => {
  await openToolbox('甲');
  await card('时间校准').getByRole('button', { name: '刷新' }).click();
  await app.button('重启 Docker').click();
  // Cancelled, so no restart of Docker may appear among the calls compared at the end.
  await app.button('取消').click();
  await app.button('重启被控').click();
  await page.getByText('确定要重启被控服务吗？').waitFor();
  await app.button('确定').click();
  await app.shows('kvr 已重启');

  await page.getByLabel('SWAP 大小').fill('0');
  // Leaves the field, so that the number input takes over the typed 0 and the button offers to
  // turn swap off.
  await page.keyboard.press('Tab');
  await app.button('关闭 SWAP').click();
  await page.getByText('确定要关闭 SWAP 吗？').waitFor();
  await app.button('确定').click();
  const monitor = page.getByRole('dialog', { name: '任务进度' });
  await monitor.getByText('已完成').waitFor();
  await page.keyboard.press('Escape');
  await monitor.waitFor({ state: 'hidden' });

  await card('SWAP 虚拟内存').getByText('总量: 0MB').waitFor();

  const clock = card('时间校准');
  const autoSync = clock.getByRole('switch');
  first.faults.set('/time/config', { refuse: '没有权限' });
  await autoSync.press('Space');
  await app.shows('没有权限');
  // The switch must fall back when the node refuses, as the setting did not change. The refused
  // call still reached the peer and is in the list below.
  await expect.poll(() => autoSync.getAttribute('aria-checked')).toBe('false');
  first.faults.clear();
  await clock.getByLabel('NTP 源').press('Enter');
  await page.getByRole('option', { name: '自定义…' }).click();
  // The spaces must be trimmed and the Chinese label turned into its ASCII form, so " ntp.测试 " is
  // sent as "ntp.xn--0zwm56d".
  await clock.getByPlaceholder('NTP 服务器（主机名或 IP）').fill(' ntp.测试 ');
  await clock.getByRole('button', { name: '保存' }).click();
  await app.shows('NTP 源已设置为 ntp.xn--0zwm56d');
  await app.button('立即校准').click();
  await app.button('开始校准').click();
  await monitor.getByText('已完成').waitFor();
  await page.keyboard.press('Escape');
  await monitor.waitFor({ state: 'hidden' });
  // The peer's list covers the whole file up to here. An earlier test that changes another setting
  // of node 1 would add to it and break this comparison.
  const changes = first.calls.filter(({ method, path }) => method !== 'GET' && path !== '/hosts');
  expect(changes.map(({ path, body }) => [path, body])).toEqual([
    ['/service/restart', { name: 'kvr' }],
    ['/swap/config', { sizeMB: 0 }],
    ['/time/config', { auto_sync: true }],
    ['/time/config', { ntp_server: 'ntp.xn--0zwm56d' }],
    ['/time/sync', { ntp_server: 'ntp.xn--0zwm56d' }],
  ]);
  await closeToolbox();

  await openToolbox('丙');
  await app.button('重启 Incus').click();
  await app.button('确定').click();
  await app.shows('incus 已重启');
  await closeToolbox();
});

test('the window can be moved while a dialog is open', async () => {
  await openToolbox('甲');
  expect(await movesWindow(page, { x: 600, y: 5 })).toBe(true);
  await closeToolbox();
});

test('a terminal has the keyboard as soon as it says that it is connected', async () => {
  await openToolbox('甲');
  // Started before the click and not awaited yet: the observer must be in place when the text
  // appears, and awaiting it here would block the click that makes it appear.
  const focusWhenConnected = page.evaluate(
    () =>
      new Promise((resolve) => {
        new MutationObserver((_changes, observer) => {
          if (!document.querySelector('.agent-terminal')?.textContent.includes('已连接')) return;
          // Further changes would otherwise set more timers, although only the first result
          // counts.
          observer.disconnect();
          // The earliest moment at which a key could arrive.
          setTimeout(() => resolve(document.activeElement!.className));
        }).observe(document.body, { subtree: true, childList: true, characterData: true });
      }),
  );
  await app.button('打开终端').click();
  expect(await focusWhenConnected).toBe('xterm-helper-textarea');
  await app.dialog('宿主终端').getByRole('button', { name: '关闭', exact: true }).click();
  await app.dialog('宿主终端').waitFor({ state: 'hidden' });
  await closeToolbox();
});

test('a terminal keeps the keys that follow a click beside it', async () => {
  const terminal = app.dialog('宿主终端');
  await openToolbox('甲');
  await app.button('打开终端').click();
  await terminal.getByText('已连接').waitFor();
  const places = {
    title: () => terminal.getByText('宿主终端').click(),
    // A point near the left edge, on the shade outside the dialog.
    shade: () => page.mouse.click(5, 300),
    button: () => button(terminal, '清屏').click(),
  };
  for (const [place, click] of Object.entries(places)) {
    await click();
    // Escape and "l" are one command to the shell, which changes nothing on an empty line.
    await page.keyboard.press('Escape');
    // The echoed command holds "$((6 * 7))" and not its result, so "42 title" can only be the
    // shell's output and proves that the keys arrived.
    await page.keyboard.type(`lecho $((6 * 7)) ${place}\n`);
    await terminal.getByText(`42 ${place}`).waitFor();
  }
  await button(terminal, '关闭').click();
  await terminal.waitFor({ state: 'hidden' });
  await closeToolbox();
});

test('a terminal draws whole screens and emoji as hosts do', async () => {
  const terminal = app.dialog('宿主终端');
  const rows = async () => (await terminal.locator('.xterm-rows > div').allTextContents()).slice(0, 2);
  await openToolbox('甲');
  await app.button('打开终端').click();
  await terminal.getByText('已连接').waitFor();
  /** Without what the host's terminal makes of a line feed. */
  const print = (text: string) => page.keyboard.type(`stty -opost; printf '${text}'; sleep 9\n`);
  await print(String.raw`\e[?1049h\e[2J\e[Hab\ncd`);
  // On the full screen a line feed goes down and keeps the column: after "ab" the cursor is in the
  // third column, so "cd" stands behind two spaces.
  await expect.poll(rows).toEqual([expect.stringMatching(/^ab\s*$/), expect.stringMatching(/^\s\scd\s*$/)]);
  // Ends the sleep, so that the shell takes the next command.
  await page.keyboard.press('Control+c');
  // The program has not left the screen that it drew on.
  await print(String.raw`\ecab\n😀c\e[3Gd`);
  // The reset leads back to the normal screen, where the line feed also returns to the first
  // column. The emoji must fill two columns: "c" is then in the third, where "d" replaces it. With
  // a width of one, the row would read "😀cd".
  await expect.poll(rows).toEqual([expect.stringMatching(/^ab\s*$/), expect.stringMatching(/^😀d\s*$/)]);
  await button(terminal, '关闭').click();
  await terminal.waitFor({ state: 'hidden' });
  await closeToolbox();
});

test('a shell of the node fits its window, takes Chinese and draws whole screens', async () => {
  const terminal = page.getByRole('dialog', { name: '宿主终端' });
  const screen = () => terminal.locator('.xterm-rows > div').allTextContents();
  const rows = async () => (await screen()).map((row) => row.trim());
  const focused = () => terminal.locator('.xterm-helper-textarea:focus').waitFor();

  // Closes the terminal while it is still connecting. The connection that comes through afterwards
  // must not stay open on the node.
  const late = first.faults.hold('/terminal/ws');
  await openToolbox('甲');
  await app.button('打开终端').click();
  await terminal.getByText('正在连接终端...').waitFor();
  await button(terminal, '关闭').click();
  await terminal.waitFor({ state: 'hidden' });
  await late.release();
  await app.settled();
  await expect.poll(first.openSockets).toBe(0);
  first.faults.clear();

  await app.button('打开终端').click();
  await focused();
  await page.keyboard.type("PS1='> '; clear\n");
  let round = 0;
  const shellRows = async () => {
    // Marked, because the first row still holds the last round's output until the shell clears it.
    const mark = `round${++round}`;
    await page.keyboard.type(`clear; echo ${mark} $(stty size)\n`);
    await expect.poll(async () => (await rows())[0]).toMatch(new RegExp(`^${mark} \\d+ \\d+$`));
    // "stty size" prints rows before columns, so "round1 30 100" gives 30.
    return Number((await rows())[0]!.split(' ')[1]);
  };
  // The shell's idea of its height must equal the number of rows drawn. Otherwise full-screen
  // programs would draw past the end or leave a gap.
  const fitsScreen = async () => (await shellRows()) === (await screen()).length;
  await expect.poll(fitsScreen).toBe(true);
  const before = await shellRows();
  await page.setViewportSize({ width: 800, height: 700 });
  // Polled, because the new size reaches the shell some time after the window has changed.
  await expect.poll(shellRows).toBeLessThan(before);
  await expect.poll(fitsScreen).toBe(true);

  await page.keyboard.insertText("printf '%s\\n' 你好，世界 | less");
  await page.keyboard.press('Enter');
  await expect.poll(async () => (await rows()).filter(Boolean)).toEqual(['你好，世界', '(END)']);
  await page.keyboard.type('q');
  // Leaving less must bring back the screen from before it, with the last round's line on top.
  await expect.poll(async () => (await rows())[0]).toMatch(/^round\d+ \d+ \d+$/);

  await page.keyboard.type('clear; yes\n');
  // The flood has reached the bottom when the last row but one holds a "y". The interrupt must get
  // through in the middle of that output.
  await expect.poll(async () => (await rows()).at(-2)).toBe('y');
  await page.keyboard.press('Control+c');
  await expect.poll(async () => (await rows()).includes('>')).toBe(true);

  await app.button('断开').press('Enter');
  await terminal.getByText('未连接').waitFor();
  await expect.poll(first.openSockets).toBe(0);
  // What was shown stays without the keys, and the way back is the next button.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await terminal.getByText('已连接').waitFor();
  await focused();
  // Now the node ends the connection, and the dialog has to notice without any action of the
  // operator.
  first.disconnect();
  await terminal.getByText('未连接').waitFor();
  await page.setViewportSize({ width: 1600, height: 900 });
});
