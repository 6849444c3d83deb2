/*
 * Drives the panel requests of the main process as the interface would, with real logins to two
 * test panels, a map in place of the browser's cookies and a mocked browser window. `open` stores
 * a credential and logs in with it; `loaded` then plays the page that the browser shows, on which
 * a good login leaves its mark once. Cookies, credentials and known certificates outlive a test,
 * so some expectations depend on what ran before.
 */
import { runInNewContext } from 'node:vm';
import { session, type CookiesSetDetails, type Session, type WebContents } from 'electron';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { startPanel, type Panel } from '../../test/peers/panel/panel';
import { request } from '../../test/request';
import { trustPanelCert, untrustPanelCert } from '../browser/panel-certificates';
import { openInBrowserWindow } from '../browser/window';
import { database } from '../core/database';
import { appendLine } from '../core/files';
import { registerCredentialIpc } from '../credential/requests';
import { maybeBootstrapPanelLogin } from './browser-login';
import { knownCertificatesPath } from './known-certificates';
import { registerPanelIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('../browser/window');
// `spy` keeps the real functions and only records their calls.
vi.mock('../browser/panel-certificates', { spy: true });

/**
 * Keyed by name alone, so the cookies of both panels share their places.
 */
const stored = new Map<string | undefined, CookiesSetDetails>();
const cookies = {
  set: vi.fn(async (cookie: CookiesSetDetails) => void stored.set(cookie.name, cookie)),
  remove: async (_url: string, name: string) => void stored.delete(name),
  get: async ({ name }: { name: string }) => (stored.has(name) ? [stored.get(name)] : []),
};
let plain: Panel;
let secure: Panel;

const open = async (credential: object) =>
  request('panelOpen', (await request('credentialCreate', credential)).id);

/** A page of the browser that has loaded, with what its storage holds. */
async function loaded(url: string, storage: Record<string, string> = {}, failure?: Error) {
  // The script gets the class along with its instance, as in a browser, and a missing key reads as
  // null there too.
  class Storage {
    getItem(key: string) {
      return storage[key] ?? null;
    }
    setItem(key: string, value: string) {
      storage[key] = value;
    }
  }
  const localStorage = new Storage();
  const page = {
    getURL: () => url,
    isDestroyed: () => false,
    // Runs the actual script in a context that has only these two globals. `failure` stands for a
    // page that cannot run it.
    executeJavaScript: async (code: string) =>
      failure ? Promise.reject(failure) : runInNewContext(code, { localStorage, Storage }),
    reload: vi.fn(),
  };
  await maybeBootstrapPanelLogin(page as unknown as WebContents);
  const reloaded = page.reload.mock.calls.length > 0;
  // What the page itself thinks, before the reload takes place.
  if (reloaded) localStorage.setItem('GlobalState', '{"isLogin":false}');
  // The tests expect `isLogin` to be true here although the page has just written false, so the
  // script has to keep the page from undoing the mark before the reload.
  return { storage, reloaded };
}

beforeAll(async () => {
  [plain, secure] = await Promise.all([startPanel(), startPanel({ https: true, entrance: 'door' })]);
  // Whatever partition is asked for, it has these cookies.
  vi.mocked(session.fromPartition).mockReturnValue({ cookies } as unknown as Session);
  await database.init();
  registerCredentialIpc();
  registerPanelIpc();
});
afterEach(() => {
  // `mockClear` drops the recorded calls and leaves the spied functions working.
  for (const mock of [trustPanelCert, untrustPanelCert, openInBrowserWindow]) vi.mocked(mock).mockClear();
  vi.useRealTimers();
  // Otherwise a wrong password would make the panel want a captcha in the next test.
  for (const { forgetFailures } of [plain, secure]) forgetFailures();
});
afterAll(() => Promise.all([plain.stop(), secure.stop()]));

test('a test logs in and leaves the browser alone', async () => {
  expect(await request('panelTest', secure.credential('', { mfaSecret: 'AAAAAAAAAAAAAAAA' }))).toEqual({
    success: true,
    mfaUsed: true,
    origin: secure.origin,
  });
  // Holds only while this test comes first, since `stored` is not emptied between tests.
  expect(stored.size).toBe(0);
  expect(trustPanelCert).not.toHaveBeenCalled();
  // `constructor` is inherited by plain objects, so looking the type up as a member of one would
  // find something. It must be refused like an unknown type.
  await expect(request('panelTest', { type: 'constructor' })).rejects.toThrow(
    '暂不支持的面板类型: constructor',
  );
});

test('a credential that cannot be used opens nothing', async () => {
  for (const id of ['3', 0, 1.5])
    await expect(request('panelOpen', id)).rejects.toThrow('credentialId 必须是正整数');
  await expect(request('panelOpen', 999)).rejects.toThrow('凭证不存在');
  // Of type `ssh` as well, which shows that the switch is checked before the type.
  await expect(open({ name: '停用', type: 'ssh', enabled: false })).rejects.toThrow('凭证已禁用');
  await expect(open({ name: '主机', type: 'ssh' })).rejects.toThrow('暂不支持的面板类型: ssh');
  await expect(open(plain.credential('无地址', { host: '' }))).rejects.toThrow('面板地址或端口无效');
  expect(openInBrowserWindow).not.toHaveBeenCalled();
});

test('a failed login still pins and opens a self-signed panel; a good one of another kind unpins', async () => {
  const url = `${secure.origin}/door`;
  expect(await open(secure.credential('旧密码', { password: 'old' }))).toEqual({
    loginOk: false,
    message: '登录失败: 用户名或密码错误',
    url,
  });
  expect(trustPanelCert).toHaveBeenCalledWith({
    host: '127.0.0.1',
    fingerprint: secure.certificate().fingerprint256,
  });
  expect(openInBrowserWindow).toHaveBeenCalledWith(url, { reloadIfDup: true });
  // A failed login leaves no mark, so the page is neither changed nor reloaded.
  expect(await loaded(url)).toEqual({ storage: {}, reloaded: false });

  await open(plain.credential('明文旧密码', { password: 'old' }));
  // Only a login that worked over plain HTTP may unpin; a failed one proves nothing about the
  // panel.
  expect(untrustPanelCert).not.toHaveBeenCalled();
  plain.forgetFailures();
  expect(await open(plain.credential('明文'))).toEqual({ loginOk: true, message: '', url: plain.origin });
  // The other port of this host keeps its pin, and so its open tab.
  expect(untrustPanelCert).toHaveBeenLastCalledWith('127.0.0.1', []);
  // This one was self-signed once, and had a certificate of its own and one that it shared.
  const own = 'AB:'.repeat(32).slice(0, -1);
  // The second fingerprint is also listed for the port of `secure`, so only `own` belongs to this
  // port alone and is unpinned.
  for (const fingerprint of [own, secure.certificate().fingerprint256])
    appendLine(knownCertificatesPath(), `127.0.0.1:${plain.config.port} ${fingerprint}`);
  await open(plain.credential('明文'));
  expect(untrustPanelCert).toHaveBeenLastCalledWith('127.0.0.1', [own]);
});

test('a failed login never opens a panel under the session of another; one made by hand lasts', async () => {
  const wrong = await request('credentialCreate', plain.credential('别人', { password: 'old' }));
  await open(plain.credential('本人'));
  expect(stored.has('psession')).toBe(true);
  expect(await request('panelOpen', wrong.id)).toMatchObject({ loginOk: false });
  // The failed login has removed the session of the other credential; the public key may stay.
  expect([...stored.keys()].filter((name) => name !== 'panel_public_key')).toEqual([]);

  // Not written by a login of the app, so the same failure must leave this very object in place.
  const byHand = { url: plain.origin, name: 'psession', value: 'by hand' };
  await cookies.set(byHand);
  await request('panelOpen', wrong.id);
  expect(stored.get('psession')).toBe(byHand);
});

test("a session that the browser refuses is no login, though an earlier one's cookies are there", async () => {
  await open(secure.credential('先前'));
  // Uses up the mark of the first login, so that the last check speaks of the second one alone.
  await loaded(secure.origin);
  expect(stored.get('psession')).toMatchObject({ url: secure.origin, httpOnly: true, secure: true });
  expect(stored.get('pcsrftoken')).toMatchObject({ httpOnly: false, sameSite: 'lax' });

  // The first write seems to work but stores nothing, the second is refused. The old cookies are
  // still there, so finding a `psession` must not pass for success.
  cookies.set.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('refused'));
  expect(await open(secure.credential('再次'))).toMatchObject({
    loginOk: false,
    message: '会话 cookie 未能写入内置浏览器',
  });
  // The window opens for the failed login too.
  expect(openInBrowserWindow).toHaveBeenCalledTimes(2);
  expect(await loaded(secure.origin)).toEqual({ storage: {}, reloaded: false });
});

// Storage before, what it must contain after, and whether the page reloads. Other members of
// `GlobalState` survive, like `theme`; a page already marked is not reloaded, and a state that
// cannot be parsed is left alone.
test.each([
  [{}, { lang: 'zh', GlobalState: '{"isLogin":true,"entrance":""}' }, true],
  [
    { lang: 'zh', GlobalState: '{"theme":1,"isLogin":false,"entrance":"old"}' },
    { GlobalState: '{"theme":1,"isLogin":true,"entrance":""}' },
    true,
  ],
  [{ lang: 'zh', GlobalState: '{"isLogin":true}' }, {}, false],
  [{ GlobalState: 'broken' }, { GlobalState: 'broken' }, false],
])('the first page after a login, with the storage %j, is marked once', async (before, storage, reloaded) => {
  await open(plain.credential('面板'));
  // A copy, because the script writes into the object it is given.
  expect(await loaded(`${plain.origin}/login`, { ...before })).toMatchObject({ storage, reloaded });
  // The mark is gone after one page, even if that page needed no change.
  expect(await loaded(plain.origin)).toEqual({ storage: {}, reloaded: false });
});

test('the mark names the entrance', async () => {
  await open(secure.credential('面板'));
  // Already logged in, but the entrance is wrong, which is enough to rewrite the state.
  const storage = { lang: 'zh', GlobalState: '{"isLogin":true,"entrance":""}' };
  expect((await loaded(`${secure.origin}/door`, storage)).storage.GlobalState).toBe(
    '{"isLogin":true,"entrance":"door"}',
  );
});

test('the mark waits a minute for a page of that origin that takes it', async () => {
  await open(plain.credential('面板'));
  // Same host, other port: not the same origin, so the mark is kept. A script that fails keeps it
  // as well, and the third page takes it.
  expect((await loaded('http://127.0.0.1:1/')).reloaded).toBe(false);
  await loaded(plain.origin, {}, new Error('navigated away'));
  expect((await loaded(plain.origin)).reloaded).toBe(true);

  await open(plain.credential('面板'));
  // One millisecond past the minute. `afterEach` brings the real clock back.
  vi.setSystemTime(Date.now() + 60_001);
  expect(await loaded(plain.origin)).toEqual({ storage: {}, reloaded: false });
});
