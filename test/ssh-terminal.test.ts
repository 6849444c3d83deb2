/*
 * Tests the terminal window against two SSH servers, which tell themselves apart by the SERVER
 * variable they set in each session. The first is reached through a relay that counts connections,
 * so a test can see whether the app has really let go of a session. App, servers and credentials
 * live for the whole run, while each test gets a new window. After each test that window is closed
 * and the relay must fall back to zero open connections.
 */
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { openApp, type App } from './app';
import { button, closeWindow } from './controls';
import { startRelay, type Relay } from './peers/relay';
import { startSshd } from './peers/sshd';
import { addSshCredential, openTerminalWindow, type TerminalWindow } from './terminal-window';

type Sshd = Awaited<ReturnType<typeof startSshd>>;

/**
 * expect.poll gives up after one second by default, which is short for SSH logins and shell
 * output.
 */
const PATIENCE = { timeout: 20_000 };
const folder = mkdtempSync(join(tmpdir(), 'shell-'));
let app: App;
let first: Sshd;
let second: Sshd;
/** Before the first server. */
let link: Relay;
/**
 * Replaced before each test. The helpers below look it up when they are called, so they act on the
 * current window.
 */
let terminal: TerminalWindow;

beforeAll(async () => {
  [app, first, second] = await Promise.all([
    openApp(),
    startSshd({ settings: ['SetEnv SERVER=first'] }),
    startSshd({ settings: ['SetEnv SERVER=second'] }),
  ]);
  // Needs the first server's port, so it cannot start along with the servers. Credentials that go
  // straight to a server, such as 乙, do not show in the relay's counts.
  link = await startRelay(first.config.port);
  await addSshCredential(app, '甲', { ...first.config, port: link.port });
  await addSshCredential(app, '乙', second.config, 'ssh-terminal');
  // The address of the second server with the key of the first, so that the connection works but
  // the login is refused.
  await addSshCredential(app, '错的密钥', { ...second.config, privateKey: first.config.privateKey });
  // Usable for file transfer only, to check that the terminal does not offer it.
  await addSshCredential(app, '只传文件', first.config, 'ssh-sftp');
});
afterAll(async () => {
  await app.close();
  await Promise.all([link.stop(), first.stop(), second.stop()]);
  rmSync(folder, { recursive: true, force: true });
});

beforeEach(async () => {
  terminal = await openTerminalWindow(app);
});
afterEach(async () => {
  await closeWindow(terminal.page);
  // Each test that used the relay thereby also checks that closing the window ends its sessions.
  await connectionsAre(0);
});

const connectionsAre = (count: number) => expect.poll(link.openConnections, PATIENCE).toBe(count);
const run = (command: string) => terminal.run(command);
const newTab = () => button(terminal.page, '新建标签').click();
const closeTab = (place: number) => button(terminal.tabs.nth(place), '关闭标签').click();
const activeTab = () => terminal.page.getByRole('tab', { selected: true }).textContent();

async function expectServer(name: string): Promise<void> {
  // Clearing first keeps an answer from an earlier call out of sight. The echoed command cannot
  // match either, because its line does not start with "on".
  await run('clear; echo "on $SERVER"');
  await terminal.showsLine(new RegExp(`^on ${name}`));
}

/** A credential of the first server whose connections wait until they are let through. */
async function addSlowCredential(name: string) {
  const waiting: Socket[] = [];
  // Accepts the connection but passes nothing on, so the SSH handshake stalls until letThrough
  // runs. Port 0 makes the system pick a free one.
  const gate = createServer((client) => waiting.push(client)).listen(0, '127.0.0.1');
  await once(gate, 'listening');
  onTestFinished(() => void gate.close());
  await addSshCredential(app, name, { ...first.config, port: (gate.address() as AddressInfo).port });
  return async function letThrough(): Promise<void> {
    await expect.poll(() => waiting.length, PATIENCE).toBe(1);
    const client = waiting.pop()!;
    // Joins the relay and not the server itself, so that connections let through are counted like
    // those of 甲.
    const server = connect(link.port, '127.0.0.1');
    // A socket error without a listener would be thrown and end the test process. Either side may
    // well be cut off when a tab closes.
    for (const socket of [client, server]) socket.on('error', () => {});
    // pipe returns its target, so this one chain carries the bytes both ways.
    client.pipe(server).pipe(client);
  };
}

test('holds one to five tabs, each of which offers the credentials for shells', async () => {
  const { page, tabs, panel } = terminal;
  expect(await button(page, '关闭标签').count()).toBe(0);
  expect(await button(panel, '连接').isDisabled()).toBe(true);
  expect(await button(panel, '清屏').isDisabled()).toBe(true);
  for (let added = 0; added < 4; added++) await newTab();
  // The same button takes on the limit as its name once five tabs are open, so it has to be looked
  // up by that text.
  expect(await button(page, '最多支持 5 个标签').isDisabled()).toBe(true);

  await closeTab(4);
  expect(await activeTab()).toBe('终端 4');
  // Tab 2 is selected and closed, and its right neighbour, tab 3, takes over. Closing tab 1 next,
  // which is not selected, must leave the selection alone.
  await tabs.nth(1).click();
  await closeTab(1);
  expect(await activeTab()).toBe('终端 3');
  await closeTab(0);
  expect(await activeTab()).toBe('终端 3');
  await newTab();
  // Numbers are not used again: after tabs 1, 2 and 5 are gone the new one is 6.
  expect(await tabs.allTextContents()).toEqual(['终端 3', '终端 4', '终端 6']);

  await panel.locator('.el-select').click();
  await page.getByRole('option', { name: '乙' }).waitFor();
  const offered = await page.getByRole('listbox').innerText();
  expect(offered.split('\n')).toEqual(expect.arrayContaining(['通用SSH', '甲', '仅SSH终端', '乙']));
  expect(offered).not.toContain('只传文件');
  expect(app.log()).toContainEqual(expect.objectContaining({ content: '独立窗口已打开' }));
});

test("vim inside tmux draws and moves at the window's size, also after a resize", async () => {
  const { page, lines, showsLine } = terminal;
  const file = join(folder, 'text');
  writeFileSync(file, 'abcdef\n'.repeat(200));
  await terminal.connect('甲');
  // With output processing off, a bare line feed moves down without going back to the first
  // column, so cd must stand two columns in, below the end of ab. A terminal that adds the
  // carriage return itself would show it at the edge.
  await run(String.raw`clear; stty -opost; printf 'ab\ncd\r\n'; stty opost`);
  await expect.poll(lines, PATIENCE).toEqual(expect.arrayContaining(['ab', '  cd']));

  // Own socket, no configuration, no swap file: neither a tmux already running nor personal
  // settings can change the picture. destroy-unattached ends the session when its window goes
  // away.
  await run(
    `tmux -S ${folder}/tmux -f /dev/null new 'vim -u NONE -i NONE -n ${file}' \\; set destroy-unattached`,
  );
  /** Above the command line of vim and the status line of tmux. */
  async function expectFilled(): Promise<number> {
    // Lists the rows that are wrong. Until the status line of tmux is the last row that is all of
    // them, so the poll goes on. The file's 200 lines outnumber the rows, so each row above the
    // last two must show text.
    const misplaced = async () => {
      const all = await lines();
      return all.at(-1)!.startsWith('[0]') ? all.slice(0, -2).filter((line) => !line.startsWith('abc')) : all;
    };
    await expect.poll(misplaced, PATIENCE).toEqual([]);
    return (await lines()).length;
  }
  const rows = await expectFilled();
  // 24 rows are the usual default of a terminal, so more than that shows that the size was taken
  // from the window.
  expect(rows).toBeGreaterThan(24);
  // Three to the right and two down lead to the d of the third line, which becomes X. Any
  // disagreement about the size would put the change elsewhere.
  await page.keyboard.type('llljjrX');
  await expect.poll(async () => (await lines())[2], PATIENCE).toBe('abcXef');

  await page.setViewportSize({ width: 700, height: 450 });
  await expect.poll(async () => (await lines()).length, PATIENCE).toBeLessThan(rows);
  await expectFilled();
  // The cursor is still on the X, so one line down the same column is changed to Y, and the file
  // is then saved.
  await page.keyboard.type('jrY:wq\n');
  await showsLine(/^\[exited\]/);
  expect(readFileSync(file, 'utf8').split('\n').slice(1, 5)).toEqual([
    'abcdef',
    'abcXef',
    'abcYef',
    'abcdef',
  ]);

  await page.setViewportSize({ width: 4500, height: 450 });
  // The new width reaches the shell a little later, hence the loop. It waits only for more than
  // 400 columns, and the line it prints has to say exactly 500.
  await run('until [ $(tput cols) -gt 400 ]; do sleep 0.1; done; echo "$(tput cols) columns"');
  await showsLine(/^500 columns/);
});

test('Chinese input and a paste of 200 KB arrive whole', async () => {
  const { page, panel, showsLine } = terminal;
  const file = join(folder, 'pasted');
  const text = Array.from({ length: 6400 }, (_, line) => `${line} 第几行 😀 一些汉字\n`).join('');
  // Guards the test's own premise: the 6400 lines come to 210,090 bytes.
  expect(Buffer.byteLength(text)).toBeGreaterThan(200_000);
  await terminal.connect('甲');
  // The three bytes of 安 are sent in two parts with a pause between, so a decoder that treats each
  // chunk alone would garble it. The quotes in 'sa'ved keep the typed command from matching the
  // wait for saved.
  await run(String.raw`printf '\345\256'; sleep 0.2; printf '\211装\n'; cat > ${file}; echo 'sa'ved`);
  await showsLine(/^安装/);
  // Goes to the waiting cat, not to the shell, and becomes the first line of the file.
  await run('你好');
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate((text) => navigator.clipboard.writeText(text), text);
  await page.keyboard.press('Control+v');
  // Ends the input of cat. That works with one press because the pasted text ends with a line
  // break.
  await page.keyboard.press('Control+d');
  await showsLine(/saved/);
  expect(readFileSync(file, 'utf8')).toBe(`你好\n${text}`);

  await run('clear; seq 3');
  await expect.poll(terminal.lines, PATIENCE).toEqual(expect.arrayContaining(['3', '>']));
  await button(panel, '清屏').click();
  await expect.poll(async () => (await terminal.lines()).join(''), PATIENCE).toBe('>');
});

test('a word that is being composed stands at the prompt, also when that was out of sight', async () => {
  const { page, panel } = terminal;
  await terminal.connect('甲');
  await run('seq 200');
  // Matches only a row with the bare prompt, not the rows of numbers. When it is scrolled out of
  // sight the row leaves the document, which the detached wait relies on.
  const prompt = panel.locator('.xterm-rows > div').filter({ hasText: /^>\s*$/ });
  await prompt.waitFor();
  await panel.locator('.xterm-screen').hover();
  await page.mouse.wheel(0, -1000);
  await prompt.waitFor({ state: 'detached' });
  const devtools = await page.context().newCDPSession(page);
  // Typing through the keyboard object does not compose, so the input method is imitated through
  // the browser's debugging protocol.
  await devtools.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
  const topOf = async (part: Locator) => Math.round((await part.boundingBox())!.y);
  // Reading the prompt's position waits until its row exists again, so the terminal must have
  // scrolled back down by itself.
  await expect.poll(() => topOf(panel.getByText('ni', { exact: true })), PATIENCE).toBe(await topOf(prompt));
});

test('on a Mac Ctrl-V belongs to what runs in the terminal', async () => {
  const { page } = terminal;
  // Set before connecting. In the paste test, without this, the same keys insert the clipboard.
  await page.evaluate(() => Object.defineProperty(navigator, 'platform', { value: 'MacIntel' }));
  await terminal.connect('甲');
  await run('echo ready; cat -v');
  // Until then the shell takes the keys its own way.
  await terminal.showsLine(/^ready/);
  // The first one makes the terminal take the second as it is.
  await page.keyboard.press('Control+v');
  await page.keyboard.press('Control+v');
  await page.keyboard.press('Enter');
  await terminal.showsLine(/^\^V\s*$/);
});

test('two tabs that connect at once each get their own server', async () => {
  const letThrough = await addSlowCredential('慢');
  await newTab();
  // Only starts the attempt. Its shell cannot come up before letThrough, so nothing may wait for
  // it here.
  await terminal.request('慢');
  expect(await terminal.panel.getByRole('combobox').isDisabled()).toBe(true);
  await terminal.tabs.first().click();
  await terminal.connect('乙');
  await letThrough();
  const title = `${first.config.username}@127.0.0.1`;
  // Both servers have the same user and address, so the titles cannot tell them apart. That is why
  // the SERVER variable is asked for in each tab.
  await expect.poll(() => terminal.tabs.allTextContents(), PATIENCE).toEqual([title, title]);
  await expectServer('second');

  await terminal.tabs.last().click();
  // This tab was only requested, so its shell still has to be made ready before a command can run.
  await terminal.prepareShell();
  await expectServer('first');
});

test('no session outlives its tab or a reload', async () => {
  const { page, panel } = terminal;
  const letThrough = await addSlowCredential('迟到');
  await terminal.connect('甲');

  // Both within one turn of the page, so that the old session's end arrives during the new attempt.
  const accepted = link.accepted();
  // Awaiting a settled promise lets pending updates of the page run, so that the connect button
  // exists, but leaves no room for a network message between the two clicks.
  await button(panel, '断开').evaluate(async (disconnect: HTMLElement) => {
    const toolbar = disconnect.parentElement!;
    disconnect.click();
    await Promise.resolve();
    toolbar.querySelector<HTMLElement>('.el-button--primary')!.click();
  });
  await terminal.prepareShell();
  await expectServer('first');
  expect(link.accepted()).toBe(accepted + 1);
  // One connection left means that the old session is gone and that its late end did not take the
  // new one with it.
  await connectionsAre(1);

  await newTab();
  await terminal.connect('甲');
  await closeTab(1);
  await connectionsAre(1);

  await newTab();
  await terminal.request('迟到');
  await closeTab(1);
  await letThrough();
  // One for the reconnect, one for the second tab, one for this late attempt. The count proves
  // that it did reach the relay after its tab was closed, so it has to be dropped again to leave
  // one open.
  await expect.poll(link.accepted, PATIENCE).toBe(accepted + 3);
  await connectionsAre(1);
  await expectServer('first');

  await page.reload();
  await connectionsAre(0);
});

test('a failure shows in the tab that asked, and a shell that exits leaves its output', async () => {
  const { panel, tabs } = terminal;
  await terminal.connect('乙');
  await newTab();
  await terminal.request('错的密钥');
  expect(await panel.getByRole('alert').textContent()).toMatch(/^SSH 连接失败: 用户名、密码或密钥不被接受/);
  // A successful attempt in the same tab must take the old message away.
  await terminal.connect('甲');
  expect(await panel.getByRole('alert').count()).toBe(0);

  await run('echo 再见; exit');
  // The connect button returning marks the end of the session. The last output must still be
  // readable then.
  await button(panel, '连接').waitFor();
  await terminal.showsLine(/^再见/);
  await tabs.first().click();
  await expectServer('second');
});

test('a command from the title bar is followed in this window', async () => {
  const { page } = terminal;
  await button(page, 'SSH 命令执行').click();
  const dialog = page.getByRole('dialog', { name: 'SSH 远程执行' });
  await dialog.getByText('云资源凭证').click();
  await dialog.locator('.el-select').click();
  await page.getByRole('option', { name: '乙' }).click();
  await dialog.locator('textarea').fill('echo "on $SERVER"');
  await button(dialog, '执行').click();
  const monitor = page.getByRole('dialog', { name: '任务进度' });
  await monitor.getByText('任务执行完成').waitFor();
  await monitor.getByText('详细日志').click();
  // The command itself contains $SERVER, so this text can only be its output from the second
  // server.
  await monitor.getByText('on second').waitFor();
});

test('keys that follow a click on a toast reach the shell only when no dialog lies before it', async () => {
  const { page, panel, lines } = terminal;
  // Tests otherwise let the pointer through.
  await page.addStyleTag({ content: '.el-message { pointer-events: auto !important }' });
  const toast = page.locator('.el-message', { hasText: '请选择 SSH 凭证' });
  await terminal.connect('甲');
  await button(page, 'SSH 命令执行').click();
  const dialog = page.getByRole('dialog', { name: 'SSH 远程执行' });
  await dialog.getByText('云资源凭证').click();
  await dialog.getByPlaceholder('请输入要在远程主机执行的命令').fill('uptime');
  await button(dialog, '执行').click();
  await toast.click();
  // Typed while the dialog is open, after a click that moved the focus to the toast. No Enter
  // follows, so even if it reached the shell it would only stand at the prompt.
  await page.keyboard.type('reboot');
  await button(dialog, '执行').click();
  await button(dialog, '取消').click();
  await dialog.waitFor({ state: 'hidden' });
  await toast.click();
  await panel.locator('.xterm-helper-textarea:focus').waitFor();
  await page.keyboard.type('echo');
  // The exact match is the point: had the earlier word gone to the shell, it would stand before
  // echo on this line.
  await expect.poll(async () => (await lines()).filter(Boolean), PATIENCE).toEqual(['> echo']);
});
