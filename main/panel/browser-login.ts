import type { WebContents } from 'electron';
import { getBrowserSession } from '../browser/embedded-pages';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { parseUrl } from '../core/urls';
import { originOf, type PanelConfig } from './config';
import { SESSION_COOKIES, type PanelLoginResult } from './login';

const TITLE = '面板打开';
const PENDING_MS = 60_000;

/**
 * The panel's page asks its own storage, not its cookies, whether somebody is logged in, and by which entrance. It keeps
 * writing its own answer there, so that nothing may be stored between the patch and the reload.
 */
const loginStatePatch = (entrance: string) => `(() => {
  try {
    let answer = 'already';
    if (localStorage.getItem('lang') !== 'zh') {
      localStorage.setItem('lang', 'zh');
      answer = 'patched';
    }
    const entrance = ${JSON.stringify(entrance)};
    const state = JSON.parse(localStorage.getItem('GlobalState') || '{}');
    if (state.isLogin !== true || (state.entrance ?? '') !== entrance) {
      localStorage.setItem('GlobalState', JSON.stringify({ ...state, isLogin: true, entrance }));
      answer = 'patched';
    }
    if (answer === 'patched') Storage.prototype.setItem = () => {};
    return answer;
  } catch {
    return 'error';
  }
})()`;

/** Origins whose next page is to be marked as logged in, by which entrance, and until when. */
const pendingLogins = new Map<string, { entrance: string; expiry: number }>();

/** The login that each host's cookies are for: all its ports and protocols share them. */
const openedFor = new Map<string, string>();

/**
 * Ends the session of another login, under which a panel would else open when its own login fails. A session that the
 * operator began by hand stays until another login opens the host.
 */
export async function endOtherSession(credentialId: number, config: PanelConfig): Promise<void> {
  const { host, username } = config;
  const login = JSON.stringify([credentialId, username, originOf(config)]);
  const former = openedFor.get(host);
  openedFor.set(host, login);
  if (former === undefined || former === login) return;
  pendingLogins.delete(new URL(originOf(config)).origin);
  for (const name of SESSION_COOKIES)
    for (const protocol of ['https', 'http'])
      await getBrowserSession().cookies.remove(`${protocol}://${host}`, name);
}

async function setCookies({ origin, cookies }: PanelLoginResult): Promise<void> {
  for (const { name, value } of cookies) {
    try {
      await getBrowserSession().cookies.set({
        url: origin,
        name,
        value,
        httpOnly: name === 'psession',
        secure: origin.startsWith('https://'),
        sameSite: 'lax',
      });
    } catch (error) {
      logger.warning(TITLE, `cookie 注入失败 ${name}: ${messageOf(error)}`);
    }
  }
}

/** Compares the value, because the cookie of an earlier login may still be there. */
async function isInBrowser({ origin, cookies }: PanelLoginResult, name: string): Promise<boolean> {
  const wanted = cookies.find((cookie) => cookie.name === name)?.value;
  const stored = await getBrowserSession().cookies.get({ url: origin, name });
  const found = stored.some(({ value }) => value === wanted);
  logger.info(TITLE, `cookie 注入校验 ${name}: ${found ? 'OK' : '未找到!'}`);
  return found;
}

/** Gives a login's session to the built-in browser; fails when the browser does not take it. */
export async function handOverLogin(login: PanelLoginResult): Promise<void> {
  await setCookies(login);
  const found = await Promise.all(SESSION_COOKIES.map((name) => isInBrowser(login, name)));
  if (found.includes(false)) throw new Error('会话 cookie 未能写入内置浏览器');
  // The panel's own login page is no entrance.
  const entrance = login.entrance === 'login' ? '' : login.entrance;
  pendingLogins.set(new URL(login.origin).origin, { entrance, expiry: Date.now() + PENDING_MS });
}

/** For every embedded page that has loaded: the first one after a login is marked as logged in and loaded again. */
export async function maybeBootstrapPanelLogin(page: WebContents): Promise<void> {
  const origin = parseUrl(page.getURL())?.origin ?? '';
  const pending = pendingLogins.get(origin);
  if (!pending) return;
  if (Date.now() > pending.expiry) return void pendingLogins.delete(origin);
  try {
    const answer: unknown = await page.executeJavaScript(loginStatePatch(pending.entrance), true);
    pendingLogins.delete(origin);
    if (answer !== 'patched' || page.isDestroyed()) return;
    logger.info(TITLE, `已补写 1Panel 登录态标记，重载生效: ${origin}`);
    page.reload();
  } catch (error) {
    logger.warning(TITLE, `登录态标记写入失败: ${messageOf(error)}`);
  }
}
