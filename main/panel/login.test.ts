/*
 * Runs logins against two panels started for these tests, one over plain HTTP with an entrance and
 * MFA, one over HTTPS with a self-signed certificate. Tests spoil a step through `faults` and read
 * from `requests` what reached the panel, which shows whether a password was held back. Both
 * panels live through the whole run, so failures, requests and the file of known certificates are
 * reset before each test. A certificate changed by one test stays for the next, so expectations
 * read it from the panel.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { startPanel, type Panel, type PanelFault, type PanelStep } from '../../test/peers/panel/panel';
import { freePort } from '../../test/peers/port';
import { normalizeFingerprint } from '../browser/panel-certificates';
import { dataPath, writeFileAtomic } from '../core/files';
import { trustSystemRoots } from '../core/trusted-roots';
import type { PanelConfig } from './config';
import { createCookieJar } from './cookie-jar';
import { knownCertificatesPath } from './known-certificates';
import { login1panel } from './login';
import { request } from './request';

// Vitest lifts this above the imports, so the modules imported above already get the stub.
vi.mock('electron', () => import('../../test/electron-stub'));

let plain: Panel;
let secure: Panel;

beforeAll(async () => {
  [plain, secure] = await Promise.all([
    startPanel({ entrance: 'door-1', mfaSecret: 'TZQPLHVC5KGDWM2JRBXF6NSYAI' }),
    startPanel({ https: true }),
  ]);
});
beforeEach(() => {
  // Without `forgetFailures`, a wrong password in one test would make the panel want a captcha in
  // the next. The list is emptied in place: assigning to the destructured name would leave the
  // panel's own array full.
  for (const { faults, forgetFailures, requests } of [plain, secure]) {
    faults.clear();
    forgetFailures();
    requests.length = 0;
  }
  rmSync(knownCertificatesPath(), { force: true });
});
afterAll(() => Promise.all([plain.stop(), secure.stop()]));

test('logs in with the envelope and a one-time code, and keeps the cookies as they came', async () => {
  const { origin, cookies, certFingerprint } = await login1panel(plain.config);
  const [session, token] = [...plain.sessions].at(-1)!;
  expect({ origin, certFingerprint }).toEqual({ origin: plain.origin, certFingerprint: null });
  // The first cookie is the public key from the settings reply. The jar keeps the order of
  // arrival, so the session pair follows it.
  expect(cookies.slice(1)).toEqual([
    { name: 'psession', value: session },
    { name: 'pcsrftoken', value: token },
  ]);

  const [, login, mfa] = plain.requests;
  const rest = '"authMethod":"session","authSource":"local","language":"zh"}$';
  // Matched against the raw text, so the order of the JSON members is fixed too.
  expect(login!.body).toMatch(
    new RegExp(`^{"name":"admin","password":"[^"]+","captcha":"","captchaID":"",${rest}`),
  );
  expect(mfa!.body).toMatch(new RegExp(`^{"name":"admin","code":"\\d{6}","sessionID":"[^"]+",${rest}`));
  expect(login!.headers).toMatchObject({
    origin,
    referer: origin,
    currentnode: 'local',
    cookie: `panel_public_key=${cookies[0]!.value}`,
    'content-type': 'application/json',
  });
});

test('takes a key in plain PEM, and sends an early token back as a header', async () => {
  // The second one is trimmed to the name `pcsrftoken` and the value `a%3D=`: only a semicolon
  // ends a value, and nothing is decoded.
  const cookies = [
    `panel_public_key=${encodeURIComponent(secure.publicPem)}`,
    ' pcsrftoken = a%3D= ; Path=/',
  ];
  secure.faults.set('setting', { cookies });
  await login1panel(secure.config);
  // The GET for the settings carries no token; the POST that follows does.
  expect(secure.requests.map(({ headers }) => [headers.entrancecode, headers.pcsrftoken])).toEqual([
    ['', undefined],
    ['', 'a%3D='],
  ]);
});

test.each([
  [{ entrance: 'other' }, '接口不存在（404）：请确认是 1Panel v2 且入口码正确'],
  [{ password: 'wrong' }, '登录失败: 用户名或密码错误'],
  [{ mfaSecret: '' }, '面板已开启 MFA，请填写 MFA 密钥'],
  [{ mfaSecret: 'AAAAAAAAAAAAAAAA' }, 'MFA 验证失败: 验证码错误，请核对 MFA 密钥和两边的时间'],
])('with %o the login fails: %s', async (changes, message) => {
  // An empty secret fails before a code is sent, a wrong one only once the panel has refused its
  // code.
  await expect(login1panel({ ...plain.config, ...changes })).rejects.toMatchObject({ message });
});

test('says what to do when a panel wants a captcha, and sends no password', async () => {
  // Fails on purpose, to make the panel want a captcha.
  await expect(login1panel({ ...secure.config, password: 'wrong' })).rejects.toThrow();
  secure.requests.length = 0;
  await expect(login1panel(secure.config)).rejects.toMatchObject({
    message: '此前密码输错过，面板要求输入验证码。请在浏览器中手动登录面板，或等待 30 分钟后重试',
  });
  // Only the settings were asked for: the right password is withheld as well.
  expect(secure.requests).toHaveLength(1);
});

test('a panel of the former version, which answers unknown paths with its page, gets no password', async () => {
  // A valid key, so that nothing but the web page in the body can stop the login.
  const cookies = [`panel_public_key=${encodeURIComponent(btoa(plain.publicPem))}`];
  const page = { cookies, body: '\n<!DOCTYPE html><html><title>1Panel</title></html>' };
  plain.faults.set('setting', page).set('login', page);
  await expect(login1panel(plain.config)).rejects.toMatchObject({
    message: '接口不存在：请确认是 1Panel v2 且入口码正确',
  });
  expect(plain.requests).toHaveLength(1);
});

/**
 * Has the PEM header and so fails only when the key itself is parsed, while `100%` below already
 * fails in `decodeURIComponent`.
 */
const brokenPem = btoa('-----BEGIN PUBLIC KEY-----\nAAAA\n-----END PUBLIC KEY-----');

// `psession` without `pcsrftoken` is no session. A text of 200 characters is cut to 120. The last
// row shows the body and not its status 500, because the code step judges the body alone.
test.each<[PanelStep, PanelFault, string]>([
  ['setting', { status: 502 }, '面板设置接口异常（HTTP 502）'],
  ['setting', {}, '面板未下发公钥（panel_public_key），请确认地址与端口'],
  ['setting', { cookies: ['panel_public_key=100%'] }, '面板公钥格式异常'],
  ['setting', { cookies: [`panel_public_key=${brokenPem}`] }, '面板公钥格式异常'],
  ['login', { status: 400 }, '登录接口异常（HTTP 400），请检查地址/端口/HTTPS 开关'],
  ['login', { body: '页'.repeat(200) }, `登录失败: ${'页'.repeat(120)}`],
  ['login', { body: '<html></html>' }, '登录失败: 请确认是 1Panel v2 且入口码正确'],
  ['login', { body: { code: 200 }, cookies: ['psession=a'] }, '登录成功但未下发会话 cookie'],
  [
    'login',
    { body: { code: 400, message: 'ErrLoginLocked' } },
    '登录失败: 登录失败次数过多，面板已暂时锁定该账号或地址，请稍后重试',
  ],
  ['login', 'cut', '连接中断（aborted）'],
  ['mfalogin', { status: 500, body: { code: 500 } }, 'MFA 验证失败: {"code":500}'],
])('a panel whose %s answers %j fails the login', async (step, fault, message) => {
  plain.faults.set(step, fault);
  await expect(login1panel(plain.config)).rejects.toMatchObject({ message });
});

test('gives up on a silent panel', async () => {
  // Calls `request` itself, as a login takes no timeout. The 600 ms are rounded to the 1s of the
  // message.
  secure.faults.set('setting', 'silent');
  await expect(
    request(secure.config, createCookieJar(), '/api/v2/core/auth/setting', { timeout: 600 }),
  ).rejects.toThrow('请求超时（1s），请检查地址与端口');
});

test('says in Chinese what is wrong with a port or a protocol', async () => {
  const ssh = createServer((socket) => socket.resume().end('SSH-2.0-OpenSSH\r\n')).listen(0, '127.0.0.1');
  onTestFinished(() => void ssh.close());
  // The system picks the port, and `address()` knows it only once the server listens.
  await once(ssh, 'listening');
  // In turn: nobody listens, TLS meets plain HTTP, plain HTTP meets TLS, and HTTP meets an SSH
  // banner.
  const cases: [PanelConfig, RegExp][] = [
    [{ ...secure.config, port: await freePort() }, /^连接被拒绝（.*ECONNREFUSED/],
    [{ ...secure.config, port: plain.config.port }, /^对方不是 HTTPS 服务（/],
    [{ ...plain.config, port: secure.config.port }, /^连接中断（/],
    [{ ...plain.config, port: (ssh.address() as AddressInfo).port }, /^对方不是 HTTP 服务（/],
  ];
  for (const [config, message] of cases) await expect(login1panel(config)).rejects.toThrow(message);
});

describe('certificates', () => {
  test('a self-signed panel is known by its first, and another one gets no request', async () => {
    const place = `127.0.0.1:${secure.config.port}`;
    // 32 pairs with colons make the 95 characters of a SHA-256 fingerprint. The file ends without
    // a line break, and the next entry must still get a line of its own.
    const others = `127.0.0.1:1 ${'AB:'.repeat(31)}AB`;
    await writeFileAtomic(knownCertificatesPath(), others);
    const first = secure.certificate().fingerprint256;
    // The certificate is recorded before the password is judged, so this failure names it too.
    await expect(login1panel({ ...secure.config, password: 'wrong' })).rejects.toMatchObject({
      certFingerprint: first,
    });
    secure.forgetFailures();
    expect(await login1panel(secure.config)).toMatchObject({ certFingerprint: first });
    expect(readFileSync(knownCertificatesPath(), 'utf8')).toMatch(
      new RegExp(`^${others}\n${place} ${first} [0-9A-F:]{95}\n$`),
    );

    await secure.changeCertificate();
    const second = secure.certificate().fingerprint256;
    secure.requests.length = 0;
    // The jar learns a fingerprint only with a response. This login ended at the handshake, hence
    // the null.
    await expect(login1panel(secure.config)).rejects.toMatchObject({
      message: `面板 ${place} 的证书已改变，登录已中止，未发送任何凭据。原指纹: ${first}；新指纹: ${second}。如果确认面板更换过证书，请删除 ${knownCertificatesPath()} 的第 2 行后重试`,
      certFingerprint: null,
    });
    expect(secure.requests).toEqual([]);

    // Removes the panel's line as the message asks, and leaves a CRLF ending; the new certificate
    // then counts as a first one.
    writeFileSync(knownCertificatesPath(), `${others}\r\n`);
    expect(await login1panel(secure.config)).toMatchObject({ certFingerprint: second });
  });

  test('a renewed one with the known key takes the place of the one before', async () => {
    const place = `127.0.0.1:${secure.config.port}`;
    // Two lines ahead of the panel's, which is therefore the third; each rewrite must leave them
    // as they are, CRLF included.
    const others = `# 我的面板\r\n127.0.0.1:1 ${'AB:'.repeat(31)}AB`;
    const first = secure.certificate().fingerprint256;
    const der = secure.certificate().publicKey.export({ type: 'spki', format: 'der' });
    const key = normalizeFingerprint(createHash('sha256').update(der).digest('hex'));
    const file = () => readFileSync(knownCertificatesPath(), 'utf8');
    // As earlier versions wrote it, and with a key that somebody has damaged.
    for (const line of [`${place} ${first} 机房`, `${place} ${first} ${'CD:'.repeat(31)}CD 机房`]) {
      await writeFileAtomic(knownCertificatesPath(), `${others}\n${line}\n`);
      await login1panel(secure.config);
      // The fingerprint matches and the key does not, so the line is rewritten with the right key
      // and its note is kept.
      expect(file()).toBe(`${others}\n${place} ${first} ${key} 机房\n`);
    }

    // The fingerprint is new now, and the entry is found by its key.
    await secure.changeCertificate({ renewal: true });
    const second = secure.certificate().fingerprint256;
    expect(await login1panel(secure.config)).toMatchObject({ certFingerprint: second });
    expect(file()).toBe(`${others}\n${place} ${second} ${key} 机房\n`);

    await secure.changeCertificate();
    await expect(login1panel(secure.config)).rejects.toThrow('第 3 行');
  });

  test('every request is checked, not only the first of a login', async () => {
    const jar = createCookieJar();
    await request(secure.config, jar, '/api/v2/core/auth/setting');
    // Falls between two requests that share a jar, as those of one login do.
    await secure.changeCertificate();
    await expect(request(secure.config, jar, '/api/v2/core/auth/login', { body: {} })).rejects.toThrow(
      '证书已改变',
    );
    expect(secure.requests).toHaveLength(1);
  });

  test('any other panel needs one that the system trusts', async () => {
    const strict = { ...secure.config, selfSigned: false };
    await expect(login1panel(strict)).rejects.toThrow(
      '证书校验失败（DEPTH_ZERO_SELF_SIGNED_CERT）：面板证书无法验证。若是自签证书（或已过期/域名不匹配），请将协议改选为「自签证书」',
    );
    expect(secure.requests).toEqual([]);

    // The panel's own certificate becomes a root. The variable has to be set before
    // `trustSystemRoots` runs.
    await writeFileAtomic(dataPath('root.pem'), secure.certificate().toString());
    vi.stubEnv('SSL_CERT_FILE', dataPath('root.pem'));
    await trustSystemRoots();
    await login1panel(strict);
    // A panel verified by the system's roots leaves no entry, so the file was not even created.
    expect(() => readFileSync(knownCertificatesPath())).toThrow('ENOENT');
  });
});
