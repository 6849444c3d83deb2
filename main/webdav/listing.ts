import { posix } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { DAVResult, FileStat, Response, WebDAVClient } from 'webdav';
import { statusOf, statusReason } from '../core/reason';
import { percentDecoded } from '../core/urls';
import { checkEntryCount } from '../storage/listing';
import { joinRemotePath } from '../storage/names';
import { bodyOf, type WebdavConfig } from '../storage/webdav-client';
import { readWhole } from '../transport/exchange';
import { linkedUrl } from '../transport/outside';
import { urlOf } from './server';

const MEGABYTE = 2 ** 20;
/** Both count what comes out of a compressed answer. */
const LARGEST_LISTING = 256 * MEGABYTE;
const LARGEST_ENTRY = MEGABYTE / 4;

const FIRST_ENTRY = /<([\w.-]+:)?response[\s>]/;
const UP_TO_LAST_ENTRY = /^[^]*<\/([\w.-]+:)?response\s*>/;

const propfind = (client: WebDAVClient, url: URL, Depth: string, signal?: AbortSignal) =>
  client.customRequest('/', {
    method: 'PROPFIND',
    url: url.href,
    headers: { Accept: 'text/plain,application/xml', Depth },
    signal,
  });

/** Some servers say of what type a value is, and the library would return both in an object. */
async function parseAnswer(xml: string): Promise<DAVResult> {
  const { parseXML } = await import('webdav');
  return parseXML(xml.replace(/(<(?:[\w.-]+:)?get\w+)\s[^>]*?(\/?>)/g, '$1$2'));
}

/** The XML of an answer's entries, some at a time: parsed at once, a large folder would stall the windows. */
async function* readEntries(reply: Response): AsyncGenerator<string> {
  let size = 0;
  let text = '';
  for await (const piece of bodyOf(reply).setEncoding('utf8') as AsyncIterable<string>) {
    size += piece.length;
    text += piece;
    const [entries = ''] = UP_TO_LAST_ENTRY.exec(text) ?? [];
    text = text.slice(entries.length);
    if (size > LARGEST_LISTING || text.length > LARGEST_ENTRY) throw new Error('应答过大');
    if (entries) yield entries.slice(entries.search(FIRST_ENTRY));
    await nextTurn();
  }
  if (!text.includes('multistatus')) throw new Error(statusReason(reply.status));
}

export interface Member extends FileStat {
  isUnreachable: boolean;
}

/** Null for a name that no path can hold: one in another encoding, or one with a slash. */
function decodeName(name: string): string | null {
  const text = percentDecoded(name);
  return text?.includes('/') ? null : text;
}

/** Where an address leads. A name that cannot be decoded stays as it came, and belongs to no path. */
function placeOf(address: string) {
  const path = address.replace(/^https?:\/\/[^/]+/, '');
  const names = path.split('/').map((name) => decodeName(name) ?? name);
  return {
    path: posix.resolve('/', names.join('/')),
    isUnreachable: decodeName(posix.basename(path)) === null,
  };
}

/** Some servers give a large folder in pages, each with the address of the next. The login goes to no other server. */
function nextPage(reply: Response, url: URL): URL | undefined {
  const links = (reply.headers.get('link') ?? '').matchAll(/<([^<>]*)>((?:[^,"]|"[^"]*")*)/g);
  const link = [...links].find(([, , parameters]) => /;\s*rel\s*=\s*"?([^";]*\s)?next\b/i.test(parameters!));
  const next = link && linkedUrl(link[1]!, url);
  if (next && next.origin !== url.origin) throw new Error('目录的其余内容在其他服务器上');
  return next;
}

/** Adds what a page of a folder's listing holds, and returns the address of the next. */
async function readPage(
  client: WebDAVClient,
  url: URL,
  { folder, members }: { folder: string; members: Member[] },
  signal: AbortSignal,
): Promise<URL | undefined> {
  const { prepareFileFromProps } = await import('webdav');
  const reply = await propfind(client, url, '1', signal);
  for await (const entries of readEntries(reply)) {
    const { multistatus } = await parseAnswer(`<multistatus>${entries}</multistatus>`);
    for (const { href, propstat } of multistatus.response) {
      if (!propstat) continue;
      const { path, isUnreachable } = placeOf(href);
      const entry = prepareFileFromProps(propstat.prop, path);
      if (entry.basename && (entry.type === 'file' || path !== folder))
        members.push({ ...entry, isUnreachable });
    }
    checkEntryCount(members.length);
  }
  return nextPage(reply, url);
}

/** What a folder holds. */
export async function readFolder(
  client: WebDAVClient,
  config: WebdavConfig,
  path: string,
  signal: AbortSignal,
): Promise<Member[]> {
  const members: Member[] = [];
  const asked = new Set<string>();
  let url: URL | undefined = urlOf(config, joinRemotePath(path, ''));
  const folder = placeOf(url.pathname).path;
  while (url) {
    const countBefore = members.length;
    asked.add(url.href);
    url = await readPage(client, url, { folder, members }, signal);
    if (url && (asked.has(url.href) || members.length === countBefore))
      throw new Error('服务器没有给出目录的其余内容');
  }
  return members;
}

export interface Entry extends FileStat {
  /** Its path on the server itself, which a proxy may publish below another. */
  ownPath: string;
}

/** The path that the server names, where that is the end of the one it was asked for. */
function ownPathOf(asked: string, href: string): string {
  const named = placeOf(href).path;
  return /^(https?:\/)?\//.test(href) && asked.endsWith(named) ? named : asked;
}

export async function statEntry(
  client: WebDAVClient,
  config: WebdavConfig,
  path: string,
  signal?: AbortSignal,
): Promise<Entry> {
  const { parseStat } = await import('webdav');
  const url = urlOf(config, path);
  const reply = await propfind(client, url, '0', signal);
  const xml = await readWhole(bodyOf(reply), MEGABYTE);
  const answer = await parseAnswer(xml.toString());
  const entry = parseStat(answer, path);
  const { href = '' } = answer.multistatus.response[0]!;
  return { ...entry, ownPath: ownPathOf(placeOf(url.pathname).path, href) };
}

export const exists = (client: WebDAVClient, config: WebdavConfig, path: string): Promise<boolean> =>
  statEntry(client, config, path).then(
    () => true,
    (error: unknown) => {
      if (statusOf(error) === 404) return false;
      throw error;
    },
  );
