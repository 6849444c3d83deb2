import { shell } from 'electron';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { parseUrl } from '../core/urls';

/** As much of a refused address as belongs in the log. */
export const startOf = (text: unknown) => String(text).slice(0, 120);

export const isHttpUrl = (text: unknown): text is string =>
  typeof text === 'string' && /^https?:$/.test(parseUrl(text)?.protocol ?? '');

/** A window's own page may only move within its own document: files all share the origin "null". */
export function isSameDocument(target: string, current: string): boolean {
  const [to, from] = [parseUrl(target), parseUrl(current)];
  return (
    !!to && !!from && to.protocol === from.protocol && to.host === from.host && to.pathname === from.pathname
  );
}

/** Whether a text leads to the web. A refusal is logged under the title. */
export function leadsToTheWeb(text: string, title: string, unparsable: string): boolean {
  if (isHttpUrl(text)) return true;
  const url = parseUrl(text);
  logger.warning(
    title,
    url ? `已拦截非白名单协议 ${url.protocol} URL: ${startOf(text)}` : `${unparsable}: ${text}`,
  );
  return false;
}

export function openWithSystemBrowser(url: unknown): void {
  if (isHttpUrl(url))
    shell.openExternal(url).catch((error) => logger.warning('系统浏览器', `打开失败: ${messageOf(error)}`));
  else logger.warning('系统浏览器', `已拦截非白名单协议 URL: ${startOf(url)}`);
}
