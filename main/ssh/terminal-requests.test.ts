import { EventEmitter, once } from 'node:events';
import { rmSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { ipcMain, type WebContents } from 'electron';
import type { Connection } from 'ssh2';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { MessageName } from '@bridge/channels';
import type { SshTermEvent } from '@bridge/ssh-term';
import { startSshServer } from '../../test/peers/ssh-server';
import { startSshd, type SshdOptions } from '../../test/peers/sshd';
import { eventFrom, sendFrom } from '../../test/request';
import { database } from '../core/database';
import { logger } from '../core/logger';
import { create } from '../credential/store';
import { knownHostsPath } from './known-hosts';
import { registerSshTerminalIpc } from './terminal-requests';
import { closeAllSshTerminals, countSessions } from './terminal-sessions';

vi.mock('electron', () => import('../../test/electron-stub'));

const PATIENCE = { timeout: 20_000 };
let server: Awaited<ReturnType<typeof startSshd>>;
let credentialId: number;
let credentialCount = 0;

const credential = (config: object | string, type = 'ssh', enabled: 0 | 1 = 1) =>
  create({
    name: `凭证 ${++credentialCount}`,
    type,
    config: typeof config === 'string' ? config : JSON.stringify(config),
    enabled,
  }).id;

beforeAll(async () => {
  logger.init();
  [server] = await Promise.all([startSshd(), database.init()]);
  credentialId = credential(server.config, 'ssh-terminal');
  registerSshTerminalIpc();
});
afterEach(() => {
  closeAllSshTerminals();
  vi.useRealTimers();
  // The system gives a port again, and then to a server with another key.
  rmSync(knownHostsPath(), { force: true });
});
afterAll(() => server.stop());

/** A page that keeps its events, and takes output in unless it is `busy`. */
function openPage() {
  const events: SshTermEvent[] = [];
  const untaken: (() => void)[] = [];
  const state = { busy: false, output: '' };
  const contents = Object.assign(new EventEmitter(), {
    isDestroyed: () => false,
    send(channel: string, ...args: unknown[]) {
      if (channel !== 'flow') return events.push(args[0] as SshTermEvent);
      const [taken, size, , payloads] = args as [string, number, string, [{ data: string }][]];
      for (const [{ data }] of payloads) state.output += Buffer.from(data, 'base64').toString('latin1');
      const [, listener] = vi.mocked(ipcMain.on).mock.calls.find(([name]) => name === taken)!;
      const take = () => listener(eventFrom(contents as unknown as WebContents), size);
      return state.busy ? untaken.push(take) : setImmediate(take);
    },
  });
  const send = (name: MessageName, ...args: unknown[]) =>
    sendFrom(contents as unknown as WebContents, name, ...args);
  const ended = () => expect.poll(() => events.at(-1)?.event, PATIENCE).toBe('close');

  return {
    contents,
    events,
    state,
    send,
    ended,
    prints: (text: string) => expect.poll(() => state.output.slice(-1000), PATIENCE).toContain(text),
    catchUp() {
      state.busy = false;
      for (const take of untaken.splice(0)) take();
    },
    async connect(request = {}): Promise<string> {
      send('sshTermOpen', { credentialId, ...request });
      await expect.poll(() => events.at(-1)?.event, PATIENCE).toBe('connected');
      const connId = events.at(-1)!.connId!;
      send('sshTermData', connId, 'unset HISTFILE\n');
      return connId;
    },
    /** The message with which an attempt ends. */
    async failure(config: object, meanwhile?: () => Promise<void>): Promise<string> {
      events.length = 0;
      send('sshTermOpen', { credentialId: credential(config), token: 'mine' });
      await meanwhile?.();
      await ended();
      const connId = expect.any(String);
      expect(events).toEqual([
        { event: 'error', connId, token: 'mine', message: expect.any(String) },
        { event: 'close', connId, token: 'mine' },
      ]);
      return (events[0] as { message: string }).message;
    },
  };
}

async function startOtherSshd(options: SshdOptions) {
  const other = await startSshd(options);
  onTestFinished(other.stop);
  return other;
}

async function startSilentPort() {
  const silent = createServer((socket) => socket.on('error', () => {}).resume()).listen(0, '127.0.0.1');
  await once(silent, 'listening');
  onTestFinished(() => void silent.close());
  return { silent, config: { ...server.config, port: (silent.address() as AddressInfo).port } };
}

test('a request that cannot be served is refused with its token, before there is a session', () => {
  const refusals: [message: string, request: object][] = [
    ['缺少参数 credentialId', {}],
    ['credentialId 必须是正整数', { credentialId: 0, cols: 0 }],
    ['cols 必须是不小于 1 的整数', { credentialId, cols: null }],
    ['cols 必须是不小于 1 的整数', { credentialId, cols: 80.5, rows: 0 }],
    ['rows 不能超过 500', { credentialId, cols: 500, rows: 501 }],
    ['凭证不存在', { credentialId: 4711 }],
    ['该凭证类型不支持 SSH 终端', { credentialId: credential(server.config, 'ssh-sftp', 0) }],
    ['该凭证已被禁用', { credentialId: credential(server.config, 'ssh', 0) }],
    ['凭证配置数据无效', { credentialId: credential('{') }],
    ['凭证配置缺少主机地址(host)', { credentialId: credential({}) }],
    ['凭证配置缺少用户名(username)', { credentialId: credential({ host: 'h' }) }],
    [
      '凭证配置中 port 必须是 1-65535 之间的整数',
      { credentialId: credential({ ...server.config, port: '22' }) },
    ],
  ];
  const page = openPage();
  for (const [, request] of refusals) page.send('sshTermOpen', { ...request, token: 'mine' });
  expect(page.events).toEqual(refusals.map(([message]) => ({ event: 'error', message, token: 'mine' })));
  expect(countSessions()).toBe(0);
});

test('twenty sessions of all pages are the most, and a page that ends takes its own along', async () => {
  const slow = credential((await startSilentPort()).config);
  const pages = ['destroyed', 'render-process-gone', 'did-navigate', 'stays'].map((end) => ({
    end,
    ...openPage(),
  }));
  for (const page of pages)
    for (let opened = 0; opened < 5; opened++) page.send('sshTermOpen', { credentialId: slow });
  const late = openPage();
  late.send('sshTermOpen', { credentialId: 4711 });
  expect(late.events).toEqual([
    { event: 'error', message: '活跃终端会话数已达上限（20），请先关闭部分会话' },
  ]);

  for (const { contents, end } of pages) contents.emit(end);
  expect(countSessions()).toBe(5);
  await late.connect();
});

test('a shell takes input and sizes within the limits, and only from its own page', async () => {
  const [page, stranger] = [openPage(), openPage()];
  const connId = await page.connect({ cols: '120' });
  const type = (data: unknown) => page.send('sshTermData', connId, data);
  page.send('sshTermResize', connId, 501, 30);
  page.send('sshTermResize', connId, 100, 0);
  stranger.send('sshTermResize', connId, 100, 30);
  stranger.send('sshTermData', connId, 'exit\n');
  stranger.send('sshTermClose', connId);
  type('echo "$TERM $(stty size)"\n');
  await page.prints('xterm-256color 24 120');

  page.send('sshTermResize', connId, '500', 1);
  type(
    new TextEncoder().encode(
      'stty raw -echo; stty size; head -c 65536 | tr -d a | wc -c | sed s/^/other=/\n',
    ),
  );
  await page.prints('1 500');
  type(4711);
  type(`${'中'.repeat(21_845)}bb`);
  type('a'.repeat(65_536));
  await page.prints('other=0');

  page.send('sshTermClose', connId);
  expect(page.events.slice(1)).toEqual([{ event: 'close', connId }]);
  expect(stranger.events).toEqual([]);
});

test('Chinese is typed and deleted by the character', async () => {
  const { config } = await startOtherSshd({ settings: ['AcceptEnv LANG'] });
  const page = openPage();
  const connId = await page.connect({ credentialId: credential(config) });
  // From its prompt on, the shell itself takes the keys.
  page.send('sshTermData', connId, "PS1='re''ady> '\n");
  await page.prints('ready> ');
  page.send('sshTermData', connId, "printf '%s=%s.\\n' typed 中文\x7f\x7f好\n");
  await page.prints(Buffer.from('typed=好.').toString('latin1'));
  // While a program reads, the terminal itself deletes.
  page.send('sshTermData', connId, "echo na''me:; read -r name\n");
  await page.prints('name:');
  page.send('sshTermData', connId, '中文\x7f国\nprintf "%s=%s.\\n" read "$name"\n');
  await page.prints(Buffer.from('read=中国.').toString('latin1'));
});

test.each([
  ['refuses one', ['MaxSessions 1']],
  ['may have a better one', ['AcceptEnv LANG', 'DebianBanner no']],
])('a host that %s opens a shell without a locale of ours', async (_host, settings) => {
  const { config } = await startOtherSshd({ settings });
  const page = openPage();
  const connId = await page.connect({ credentialId: credential(config) });
  page.send('sshTermData', connId, 'echo "LANG=$LANG."\n');
  await page.prints('LANG=.');
  expect(page.events.map(({ event }) => event)).toEqual(['connected']);
});

test('output waits for a busy page, and all of it comes before the end', async () => {
  // Closes the connection behind the shell, while most of the output is still held back.
  const { config } = await startOtherSshd({ settings: ['UnusedConnectionTimeout 2'] });
  const page = openPage();
  const connId = await page.connect({ credentialId: credential(config) });
  page.state.busy = true;
  page.send('sshTermData', connId, 'exec seq 150000\n');
  const isOpen = () => process.getActiveResourcesInfo().includes('TCPSocketWrap');
  await expect.poll(isOpen, PATIENCE).toBe(false);
  expect(page.state.output.length).toBeLessThan(300_000);
  page.send('sshTermData', connId, 'too late');

  page.catchUp();
  await page.ended();
  expect(page.events.map(({ event }) => event)).toEqual(['connected', 'close']);
  const lines = Array.from({ length: 150_000 }, (_, index) => `${index + 1}\r\n`).join('');
  expect(page.state.output.includes(lines)).toBe(true);
  expect(logger.getList().map(({ content }) => content)).toContain(
    `连接成功: ${config.username}@127.0.0.1:${config.port}`,
  );
});

test('a host without terminals, and one with another key, each end in their message', async () => {
  const page = openPage();
  const before = await startSshd({ settings: ['PermitTTY no'] });
  expect(await page.failure(before.config)).toMatch(/^启动 shell 失败: /);
  await before.stop();
  const after = await startOtherSshd({ port: before.config.port });
  expect(await page.failure(after.config)).toMatch(/^SSH 连接失败: 主机 \S+ 的密钥已改变/);
  expect(countSessions()).toBe(0);
});

test.each(['OpenSSH_9.2p1 Debian', 'OpenSSH_7.4'])(
  'a host (%s) that hangs up in place of a shell is said to have done so',
  async (ident) => {
    const attend = (client: Connection) => {
      client.on('authentication', (attempt) => attempt.accept());
      client.on('session', () => client.end());
    };
    const { port, stop } = await startSshServer(attend, ident);
    onTestFinished(stop);
    expect(await openPage().failure({ ...server.config, port })).toBe('启动 shell 失败: SSH 连接已断开');
  },
);

test('a port that says nothing is given up after 15 s', async () => {
  const { silent, config } = await startSilentPort();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const message = await openPage().failure(config, async () => {
    await once(silent, 'connection');
    vi.advanceTimersByTime(15_000);
    vi.useRealTimers();
  });
  expect(message).toMatch(/^SSH 连接失败: 连接超时/);
});

test('a link that falls silent ends its session within a minute', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const page = openPage();
  const connId = await page.connect();
  // No reply to a probe can arrive while the clock jumps.
  vi.advanceTimersByTime(60_000);
  expect(page.events.slice(1)).toMatchObject([
    { event: 'error', connId, message: expect.stringMatching(/^SSH 连接失败: 主机不再响应/) },
    { event: 'close', connId },
  ]);
});
