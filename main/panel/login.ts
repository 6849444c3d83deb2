/*
 * Logs in to a panel in two or three requests: the settings, whose reply brings the public key as
 * a cookie, then the encrypted password, then a one-time code if the panel asks for one. All steps
 * share one cookie jar, which `request` fills and reads, so their order matters. What a step
 * throws ends the login and is wrapped once, in `login1panel`, together with the fingerprint that
 * the jar holds by then.
 */
import { isFault } from '@bridge/fault';
import { membersOf } from '../core/checks';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { originOf, type PanelConfig } from './config';
import { createCookieJar, type CookieJar, type PanelCookie } from './cookie-jar';
import { encryptPassword, extractPublicKey } from './envelope';
import { request, type PanelReply } from './request';
import { totp } from './totp';

const AUTH = '/api/v2/core/auth';
const AS_LOCAL_USER = { authMethod: 'session', authSource: 'local', language: 'zh' };

/** Without both, the panel takes nobody for logged in. */
export const SESSION_COOKIES = ['psession', 'pcsrftoken'];

export interface PanelLoginResult {
  origin: string;
  entrance: string;
  /**
   * The whole jar, so the public key cookie is among them.
   */
  cookies: PanelCookie[];
  /**
   * Null over plain HTTP; also set for a certificate that the system trusts.
   */
  certFingerprint: string | null;
}

/** Names the certificate of a panel that did answer, so that the browser can show its login page. */
export class PanelLoginError extends Error {
  constructor(
    cause: unknown,
    readonly certFingerprint: string | null,
  ) {
    // A fault leaves the message empty and is to be read from `cause`.
    super(isFault(cause) ? '' : messageOf(cause), { cause });
  }
}

const NEEDS_CAPTCHA = '此前密码输错过，面板要求输入验证码。请在浏览器中手动登录面板，或等待 30 分钟后重试';

/** What the panel's own page translates. */
const REFUSALS = new Map<unknown, string>([
  ['ErrAuth', '用户名或密码错误'],
  ['ErrMFA', '验证码错误，请核对 MFA 密钥和两边的时间'],
  ['ErrLoginLocked', '登录失败次数过多，面板已暂时锁定该账号或地址，请稍后重试'],
  ['ErrCaptchaCode', NEEDS_CAPTCHA],
]);

const WRONG_PANEL = '请确认是 1Panel v2 且入口码正确';
/** What other servers, 1Panel v1 among them, answer to any path that they do not know. */
const isWebPage = (text: string) => text.trimStart().startsWith('<');

/**
 * Judges a reply by the `code` in its body. A known message is translated first, so `ErrAuth`
 * gives `登录失败: 用户名或密码错误`; a web page comes next, then the panel's own message, then the start of
 * the text. A body that is no JSON object has no code and is refused.
 */
function dataOf({ json, text }: PanelReply, refused: string): Record<string, unknown> {
  if (json.code !== 200) {
    const said = isWebPage(text) ? WRONG_PANEL : json.message || text.slice(0, 120);
    throw new Error(`${refused}: ${REFUSALS.get(json.message) ?? said}`);
  }
  return membersOf(json.data);
}

async function fetchPublicKey(config: PanelConfig, jar: CookieJar) {
  const { status, json, text } = await request(config, jar, `${AUTH}/setting`);
  if (status === 404) throw new Error(`接口不存在（404）：${WRONG_PANEL}`);
  if (status !== 200) throw new Error(`面板设置接口异常（HTTP ${status}）`);
  if (isWebPage(text)) throw new Error(`接口不存在：${WRONG_PANEL}`);
  // It would refuse the right password too.
  if (membersOf(json.data).needCaptcha === true) throw new Error(NEEDS_CAPTCHA);
  // The key is not in the body: `request` has already put its cookie into the jar.
  return extractPublicKey(jar);
}

async function sendPassword(config: PanelConfig, jar: CookieJar, envelope: string) {
  const reply = await request(config, jar, `${AUTH}/login`, {
    body: { name: config.username, password: envelope, captcha: '', captchaID: '', ...AS_LOCAL_USER },
  });
  if (reply.status !== 200)
    throw new Error(`登录接口异常（HTTP ${reply.status}），请检查地址/端口/HTTPS 开关`);
  return dataOf(reply, '登录失败');
}

async function sendCode(config: PanelConfig, jar: CookieJar, sessionID: unknown) {
  if (!config.mfaSecret) throw new Error('面板已开启 MFA，请填写 MFA 密钥');
  const reply = await request(config, jar, `${AUTH}/mfalogin`, {
    body: { name: config.username, code: totp(config.mfaSecret), sessionID, ...AS_LOCAL_USER },
  });
  // The status is not checked, so an HTTP 500 is reported by what its body says.
  return dataOf(reply, 'MFA 验证失败');
}

async function login1panelFlow(config: PanelConfig, jar: CookieJar): Promise<PanelLoginResult> {
  const publicKey = await fetchPublicKey(config, jar);
  // Still null before the first reply.
  const certFingerprint = jar.fingerprint;
  const { mfaStatus, mfaSession } = await sendPassword(
    config,
    jar,
    encryptPassword(config.password, publicKey),
  );
  if (mfaStatus === 'Enable' && mfaSession) await sendCode(config, jar, mfaSession);
  // Checked after the code step, since the cookies may come with either reply. An empty value
  // counts as missing.
  if (!SESSION_COOKIES.every((name) => jar.get(name))) throw new Error('登录成功但未下发会话 cookie');
  logger.info('面板登录', `1Panel ${config.host}:${config.port} 登录成功`);
  return { origin: originOf(config), entrance: config.entrance, cookies: jar.toJSON(), certFingerprint };
}

/** Logs in to a 1Panel v2; fails with a `PanelLoginError`. */
export async function login1panel(config: PanelConfig): Promise<PanelLoginResult> {
  // Made outside the `try`, so that the `catch` can read the fingerprint. That is null if no
  // response came.
  const jar = createCookieJar();
  try {
    return await login1panelFlow(config, jar);
  } catch (error) {
    throw new PanelLoginError(error, jar.fingerprint);
  }
}
