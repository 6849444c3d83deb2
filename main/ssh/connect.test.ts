import { execFileSync } from 'node:child_process';
import { createPrivateKey } from 'node:crypto';
import { once } from 'node:events';
import { appendFileSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo, type Socket } from 'node:net';
import ssh, { type ParsedKey, type Prompt } from 'ssh2';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startSshServer } from '../../test/peers/ssh-server';
import { startSshd, type SshdOptions } from '../../test/peers/sshd';
import { dataPath } from '../core/files';
import { logger } from '../core/logger';
import { connectSsh } from './connect';
import { checkHostKey, knownHostsPath } from './known-hosts';

vi.mock('electron', () => import('../../test/electron-stub'));

type Sshd = Awaited<ReturnType<typeof startSshd>>;
const servers: Sshd[] = [];

async function start(options?: SshdOptions): Promise<Sshd> {
  const server = await startSshd(options);
  servers.push(server);
  return server;
}

const login = async ({ config }: Sshd) => (await connectSsh({ ...config, password: '' })).end();

beforeEach(() => logger.init());
afterEach(async () => {
  rmSync(dataPath(), { recursive: true });
  await Promise.all(servers.splice(0).map((server) => server.stop()));
});

const fingerprint = ({ hostKeys: [file] }: Sshd) =>
  execFileSync('ssh-keygen', ['-lf', file!], { encoding: 'utf8' }).split(' ')[1]!;

test('a host that shows another key than before gets no credential until its line is removed', async () => {
  const first = await start();
  const { port } = first.config;
  const oldFingerprint = fingerprint(first);
  await login(first);
  await login(first);
  expect(readFileSync(knownHostsPath(), 'utf8').split('\n')).toHaveLength(2);
  expect(logger.getList().map(({ content }) => content)).toEqual([expect.stringContaining(oldFingerprint)]);
  await first.stop();
  servers.pop();

  const second = await start({ port });
  const refusal = await login(second).catch((error: Error) => error.message);
  for (const part of [`[127.0.0.1]:${port}`, oldFingerprint, fingerprint(second), '第 1 行'])
    expect(refusal).toContain(part);
  expect(second.log()).not.toContain('userauth-request');

  execFileSync('ssh-keygen', ['-R', `[127.0.0.1]:${port}`, '-f', knownHostsPath()], { stdio: 'ignore' });
  await login(second);
  expect(second.log()).toContain('userauth-request');
});

test('a host with several keys is asked for the one it is known by', async () => {
  const server = await start({ hostKeyTypes: ['ed25519', 'ecdsa'] });
  const otherKey = readFileSync(server.hostKeys[1]!, 'utf8');
  await login(server);
  writeFileSync(knownHostsPath(), `[127.0.0.1]:${server.config.port} ${otherKey}`);
  await login(server);
});

test('a line that a full disk has cut off is no other key', async () => {
  const server = await start();
  await login(server);
  const cutOff = readFileSync(knownHostsPath(), 'utf8').slice(0, -20);
  writeFileSync(knownHostsPath(), cutOff);
  await login(server);
  writeFileSync(
    knownHostsPath(),
    cutOff.replace(/.$/, (last) => (last === 'A' ? 'B' : 'A')),
  );
  await expect(login(server)).rejects.toThrow('密钥已改变');
});

test('says why a login fails', async () => {
  const { config, hostKeys } = await start();
  const failures: [reason: string, login: object][] = [
    ['用户名、密码或密钥不被接受（', { privateKey: '' }],
    ['私钥无法使用（Unsupported key format）', { privateKey: 'no key' }],
    ['私钥无法使用（填写的是公钥）', { privateKey: readFileSync(hostKeys[0]!, 'utf8') }],
    ['Conversions → Export OpenSSH key', { privateKey: 'PuTTY-User-Key-File-3: ssh-ed25519\n' }],
    ['连接被拒绝（', { port: 1 }],
  ];
  for (const [reason, login] of failures)
    await expect(connectSsh({ ...config, password: 'wrong', ...login })).rejects.toThrow(reason);
});

test('a key logs in as OpenSSL writes it, and one with a passphrase is called that', async () => {
  const { config, authorize } = await start();
  const login = (privateKey: string) => connectSsh({ ...config, password: '', privateKey });
  const pairs = [
    ssh.utils.generateKeyPairSync('rsa', { bits: 2048 }),
    ssh.utils.generateKeyPairSync('ecdsa', { bits: 384 }),
    ssh.utils.generateKeyPairSync('ed25519'),
  ];
  for (const pair of pairs) {
    authorize(pair.public);
    const key = createPrivateKey((ssh.utils.parseKey(pair.private) as ParsedKey).getPrivatePEM());
    const form = { type: 'pkcs8', format: 'pem' } as const;
    (await login(key.export(form) as string)).end();
    const locked = key.export({ ...form, cipher: 'aes-256-cbc', passphrase: 'x' }) as string;
    await expect(login(locked)).rejects.toThrow('私钥设有口令');
  }
  const passphrase = { cipher: 'aes256-ctr', rounds: 1, passphrase: 'x' };
  const { private: locked } = ssh.utils.generateKeyPairSync('ed25519', passphrase);
  await expect(login(locked)).rejects.toThrow('私钥设有口令');
});

/** Logs in with a password; returns the message of a failure. */
const loginAt = (port: number) => (password: string) =>
  connectSsh({ host: '127.0.0.1', port, username: 'root', password, privateKey: '' }).then(
    (client) => void client.end(),
    (error: Error) => error.message,
  );

/** A host that takes no `password`, as with PAM alone, but asks; it takes "secret" for every answer. */
async function askingHost(...rounds: Prompt[][]) {
  const answers: string[] = [];
  const { port, stop } = await startSshServer((client) =>
    client.on('authentication', (attempt) => {
      const refuse = () => attempt.reject(['publickey', 'keyboard-interactive']);
      if (attempt.method !== 'keyboard-interactive') return refuse();
      const ask = ([questions, ...later]: Prompt[][]) => {
        if (!questions) return attempt.accept();
        attempt.prompt(questions, (given) => {
          answers.push(...given);
          if (given.every((answer) => answer === 'secret')) ask(later);
          else refuse();
        });
      };
      ask(rounds);
    }),
  );
  onTestFinished(stop);
  return { answers, login: loginAt(port) };
}

const PASSWORD = { prompt: 'Password: ', echo: false };

test('a host that only asks for the password gets it, and a wrong one once', async () => {
  const { answers, login } = await askingHost([PASSWORD]);
  expect(await login('secret')).toBeUndefined();
  expect(await login('wrong')).toContain('用户名、密码或密钥不被接受');
  expect(answers).toEqual(['secret', 'wrong']);
});

test.each([
  ['a code', [[PASSWORD], [{ prompt: 'Verification\ncode: ', echo: false }]], '「Verification code:」'],
  ['a visible answer', [[{ prompt: 'Login name: ', echo: true }]], '「Login name:」'],
  ['two answers at once', [[PASSWORD, { prompt: 'Code: ', echo: false }]], '「Password: Code:」'],
  ['the password again', [[PASSWORD], [PASSWORD]], '用户名、密码或密钥不被接受'],
])('a login that wants %s fails with the question', async (_, rounds, message) => {
  const { answers, login } = await askingHost(...rounds);
  expect(await login('secret')).toContain(message);
  expect(answers.length).toBe(rounds.length - 1);
});

test('a host that takes passwords gets a wrong one once, and an old one is not changed', async () => {
  const tried: string[] = [];
  const { port, stop } = await startSshServer((client) =>
    client.on('authentication', (attempt) => {
      if (attempt.method !== 'none') tried.push(attempt.method);
      if (attempt.method === 'password' && attempt.password === 'old')
        attempt.requestChange('Your password has expired.', () => {});
      else attempt.reject(['password', 'keyboard-interactive']);
    }),
  );
  onTestFinished(stop);
  expect(await loginAt(port)('wrong')).toContain('用户名、密码或密钥不被接受');
  expect(await loginAt(port)('old')).toContain('「Your password has expired.」');
  expect(tried).toEqual(['password', 'password']);
});

test('reads what OpenSSH writes', () => {
  const key = (name: string) =>
    Buffer.concat([Buffer.from([0, 0, 0, 11]), Buffer.from(`ssh-ed25519${name}`)]);
  const line = (hosts: string, name: string) =>
    `${hosts} ssh-ed25519 ${key(name).toString('base64')} comment\n`;
  checkHostKey('plain.example', 22, key('plain'));
  appendFileSync(
    knownHostsPath(),
    `\n# a comment\n${line('*.lan,!guest.lan,10.0.0.?', 'lan')}${line('@revoked *', 'lost')}` +
      line('@cert-authority *', 'authority').trimEnd(),
  );
  const known = ['plain.example plain', 'node1.lan lan', 'NODE1.lan lan', '10.0.0.7 lan', 'guest.lan guest'];
  const refused = ['plain.example other', 'node1.lan other', 'new.example lost', 'guest.lan lan'];
  const check = (pair: string) => {
    const [host, name] = pair.split(' ') as [string, string];
    return () => checkHostKey(host, 22, key(name));
  };
  for (const pair of known) expect(check(pair), pair).not.toThrow();
  for (const pair of refused) expect(check(pair), pair).toThrow();

  execFileSync('ssh-keygen', ['-H', '-f', knownHostsPath()], { stdio: 'ignore' });
  expect(readFileSync(knownHostsPath(), 'utf8')).not.toContain('plain.example');
  expect(check('plain.example plain')).not.toThrow();
  expect(check('plain.example other')).toThrow('第 1 行');
});

test('a connection can be given up while the host says nothing', async () => {
  const silent = createServer().listen(0, '127.0.0.1');
  const connection = once(silent, 'connection');
  await once(silent, 'listening');
  const { port } = silent.address() as AddressInfo;
  const giveUp = new AbortController();
  const target = { host: '127.0.0.1', port, username: 'root', password: 'x', privateKey: '' };
  const attempt = connectSsh(target, giveUp.signal);
  const [socket] = (await connection) as [Socket];
  giveUp.abort();
  await expect(attempt).rejects.toThrow('aborted');
  await once(socket.resume(), 'close');
  silent.close();
});
