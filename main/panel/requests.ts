/*
 * Answers the bridge's panel requests: trying a login, opening a panel in a browser window and
 * listing the panel types. Trying and opening both look up a login function by type, check the
 * config and log in. The trial uses the credential it is given and leaves certificate pins alone;
 * opening takes a credential by id, updates the pin, replaces the earlier session and shows the
 * page even if the login failed.
 */
import { panel, type PanelOpenReply, type PanelTestReply, type PanelType } from '@bridge/panel';
import { trustPanelCert, untrustPanelCert } from '../browser/panel-certificates';
import { openInBrowserWindow } from '../browser/window';
import { membersOf } from '../core/checks';
import { handle, messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { openCredential } from '../credential/open';
import { endOtherSession, handOverLogin } from './browser-login';
import { checkPanelConfig, panelUrl, type PanelConfig } from './config';
import { certificatesOnlyOf } from './known-certificates';
import { login1panel, PanelLoginError, type PanelLoginResult } from './login';

type PanelLogin = (config: PanelConfig) => Promise<PanelLoginResult>;

const PANEL_TYPES: PanelType[] = [{ value: 'panel-1panel-v2', label: '1Panel 面板 (v2)' }];
const PANEL_LOGIN_IMPLS = new Map<unknown, PanelLogin>([['panel-1panel-v2', login1panel]]);

function loginOf(type: unknown): PanelLogin {
  // A type that is no key of the map, undefined included, fails here before the config is looked
  // at.
  const login = PANEL_LOGIN_IMPLS.get(type);
  if (!login) throw new Error(`暂不支持的面板类型: ${type}`);
  return login;
}

async function testPanel(credential: unknown): Promise<PanelTestReply> {
  const { type, config: given } = membersOf(credential);
  const login = loginOf(type);
  const config = checkPanelConfig(given);
  try {
    const { origin } = await login(config);
    // This says that the config holds a secret, not that the panel asked for a code.
    return { success: true, mfaUsed: Boolean(config.mfaSecret), origin };
  } catch (error) {
    logger.warning('面板测试', `${type} ${config.host}:${config.port} ${messageOf(error)}`);
    throw new Error(messageOf(error) || '连接失败', { cause: error });
  }
}

/** A self-signed panel is pinned after a failed login too, or the operator could not log in by hand. */
async function loginAndPin(login: PanelLogin, config: PanelConfig): Promise<PanelLoginResult> {
  const { host, port, selfSigned } = config;
  try {
    const result = await login(config);
    if (selfSigned) trustPanelCert({ host, fingerprint: result.certFingerprint });
    else untrustPanelCert(host, certificatesOnlyOf(host, port));
    return result;
  } catch (error) {
    // Only this error brings a fingerprint, so after any other failure the pins stay as they were.
    if (selfSigned && error instanceof PanelLoginError)
      trustPanelCert({ host, fingerprint: error.certFingerprint });
    throw error;
  }
}

async function openPanel(id: unknown): Promise<PanelOpenReply> {
  if (typeof id !== 'number' || !Number.isInteger(id) || id <= 0)
    throw new Error('credentialId 必须是正整数');
  // Errors up to the config check reject the request; later login errors only end up in the reply.
  const credential = openCredential(id, null, { disabled: '凭证已禁用' });
  const login = loginOf(credential.type);
  const config = checkPanelConfig(credential.config);

  // Empty means success, so an error without text needs the fallback below, or loginOk would be
  // true.
  let message = '';
  try {
    // The other session ends after the login attempt, failed or not, and before the new login is
    // handed over.
    await handOverLogin(await loginAndPin(login, config).finally(() => endOtherSession(id, config)));
  } catch (error) {
    message = messageOf(error) || '登录失败';
    logger.warning('面板打开', `自动登录失败 ${credential.name}: ${message}`);
  }
  const url = panelUrl(config);
  openInBrowserWindow(url, { reloadIfDup: true });
  return { loginOk: !message, message, url };
}

export function registerPanelIpc(): void {
  handle(panel.panelTest, testPanel);
  handle(panel.panelOpen, openPanel);
  handle(panel.panelTypes, () => PANEL_TYPES);
}
