/*
 * Starts and ends whole consoles, and checks what remains of their data and when they may close.
 * The first three tests share one `profile` and run in order: the first fills it, the second opens
 * up its permissions and the third overwrites its database, after which no test can use it. The
 * others start without that profile. They check that a signal ends the console, that a running
 * download makes it ask, and that the terminal window ends with the main one.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { openApp } from './app';
import { closeWindow } from './controls';

const profile = mkdtempSync(join(tmpdir(), 'kivoran-'));
afterAll(() => rmSync(profile, { recursive: true, force: true }));

const node = { id: 7, remark: '东京', type: '1', address: '10.0.0.7:3008' } as const;

test('a second start leaves the data to the first; a killed one loses nothing it answered', async () => {
  const first = await openApp({ profile });
  await first.page.evaluate((node) => api.nodeAdd(node), node);
  // With no display to open a window on, the second start still has to end by itself with code 0
  // and no signal.
  const second = spawn(
    process.execPath,
    ['--import', './electron-on-chromium/register.mjs', 'out/main/index.js'],
    { env: { ...process.env, DISPLAY: '', WAYLAND_DISPLAY: '', XDG_CONFIG_HOME: profile }, stdio: 'inherit' },
  );
  expect(await once(second, 'exit')).toEqual([0, null]);
  expect(first.log().filter(({ title }) => title === 'ClientCert')).toHaveLength(1);

  first.child.kill('SIGKILL');
  // The killed console must be gone first, or the next would count as a second start and leave.
  await first.exited;
  const next = await openApp({ profile });
  expect(await next.page.evaluate(() => api.nodeList())).toMatchObject([node]);
  await next.close();
});

// Windows has no such permission bits for owner, group and others.
test.skipIf(process.platform === 'win32')(
  'other users cannot read a profile, even one that was left open',
  async () => {
    const inProfile = (path: string) => join(profile, 'kivoran', path);
    writeFileSync(inProfile('data/web-search-config.json'), '{}');
    // Makes everything readable to all users, as if left so by an earlier run. The next start has
    // to take that back.
    for (const path of ['', 'data', 'data/kvr.db', 'data/web-search-config.json'])
      chmodSync(inProfile(path), 0o755);
    const app = await openApp({ profile });
    // Creates a settings file while the console runs, so that new files are checked as well as old
    // ones.
    await app.page.evaluate(() => api.l2SaveConfig({ host: '10.0.0.2', mtlsPort: 1, agentPort: 2 }));
    await app.close();
    // The mask drops the bits for the file type: a folder's 0o40700 becomes `700`.
    const modes = ['', 'data', 'data/kvr.db', 'data/web-search-config.json', 'data/l2-config.json'].map(
      (path) => (statSync(inProfile(path)).mode & 0o777).toString(8),
    );
    expect(modes).toEqual(['700', '700', '600', '600', '600']);
  },
);

test('without a readable database the window opens all the same, and the file stays as it is', async () => {
  const file = join(profile, 'kivoran/data/kvr.db');
  writeFileSync(file, 'damaged, but perhaps somebody can save it');
  const app = await openApp({ profile });
  expect(app.log()).toContainEqual(
    expect.objectContaining({ title: '数据库初始化失败', content: expect.stringContaining(file) }),
  );
  // Adding a node fails with the database's own error; it must not succeed on a new database put
  // in the place of the damaged file.
  await expect(app.page.evaluate((node) => api.nodeAdd(node), node)).rejects.toThrow(
    'file is not a database',
  );
  expect(await app.close()).toBe(0);
  expect(readFileSync(file, 'utf8')).toContain('somebody can save it');
});

test('a signal ends the console at once, whatever its windows would ask', async () => {
  const app = await openApp();
  await app.page.evaluate(() => api.windowAskOnClose('未保存的修改'));
  // No answer has been prepared, so the question stays open while the console is told to end.
  await app.page.evaluate(() => api.windowClose());
  await app.settled();
  expect(await app.close()).toBe(0);
});

test('the main window asks before it ends a task of this computer', async () => {
  // Accepts connections but never answers, so the download cannot finish. Port 0 lets the system
  // pick a free one.
  const server = createServer(() => {}).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const app = await openApp();
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/endless`;
  await app.page.evaluate((url) => api.downloadExternal({ url }), url);
  // The first closing is cancelled and the task must still be running; the second is confirmed and
  // ends the console.
  app.answerDialogs('取消', '确定');
  await app.page.evaluate(() => api.windowClose());
  await app.settled();
  expect(await app.page.evaluate(() => api.taskList())).toMatchObject([{ status: 'running' }]);
  await closeWindow(app.page);
  expect(await app.exited).toBe(0);
  server.close();
});

test('the SSH terminal opens once, and everything ends with the main window', async () => {
  const app = await openApp();
  for (let press = 0; press < 2; press++)
    expect(await app.page.evaluate(() => api.sshTermWindowOpen())).toEqual({ success: true });
  const terminal = await app.window(/#\/ssh-terminal-window$/);
  const pages = terminal.context().pages();
  // Both calls report success, but the second must not have opened another window.
  expect(pages.filter((page) => page.url() === terminal.url())).toHaveLength(1);

  await closeWindow(app.page);
  expect(await app.exited).toBe(0);
  await app.close();
});
