import type { FileStat } from 'webdav';
import { textField } from '../core/checks';
import { messageOf } from '../core/ipc';
import { lostLoginReason, outsideReason, STATUS_REASONS, statusOf, statusReason } from '../core/reason';
import { openCredential } from '../credential/open';
import { PAGE_IDLE_LIMIT } from '../storage/idle-limit';
import { joinRemotePath, withoutTrailingSlashes } from '../storage/names';
import { createWebdavClient, type WebdavConfig } from '../storage/webdav-client';

const SUPPORTED_TYPES = ['webdav'];

/** Says that a request has failed for some members of a folder. */
export const MULTI_STATUS = 207;

export function readConfig(credentialId: number): WebdavConfig {
  const { config } = openCredential(credentialId, SUPPORTED_TYPES);
  const required = (name: string) => textField(config[name], { missing: `缺少 ${name} 配置` });
  const url = required('url');
  if (!/^https?:\/\//i.test(url)) throw new Error('url 配置必须以 http:// 或 https:// 开头');
  return { url, username: required('username'), password: required('password') };
}

/** For the short requests. Uploads, downloads and deletions may take any time and go without it. */
export const clientFor = (config: WebdavConfig) => createWebdavClient(config, { idleLimit: PAGE_IDLE_LIMIT });

/** The client's own encoding turns two backslashes in a name into slashes, which name another entry. */
export const urlOf = ({ url }: WebdavConfig, path: string) =>
  new URL(withoutTrailingSlashes(url) + path.split('/').map(encodeURIComponent).join('/'));

/** Some servers know a folder only by an address that ends in a slash, and others know no file by such a one. */
export const entryUrl = (config: WebdavConfig, path: string, { type }: FileStat) =>
  urlOf(config, type === 'directory' ? joinRemotePath(path, '') : path);

/** Fails for a status that is no success, in the form in which the client does. */
export function checkStatus(status: number): void {
  if (status < 200 || status > 299) throw Object.assign(new Error(statusReason(status)), { status });
}

function wrapWebdavError(action: string, error: unknown): Error {
  const reason =
    lostLoginReason(error) ??
    STATUS_REASONS[statusOf(error) ?? 0] ??
    (messageOf(error) ? outsideReason(error) : '未知错误');
  return new Error(`${action}失败：${reason}`, { cause: error });
}

/** Runs a step whose failure reads as one of this action. */
export const attempt = <Result>(action: string, step: () => Promise<Result>): Promise<Result> =>
  step().catch((error: unknown) => {
    throw wrapWebdavError(action, error);
  });
