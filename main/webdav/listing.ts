import { posix } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { FileStat, Response, WebDAVClient } from 'webdav';
import { statusOf, statusReason } from '../core/reason';
import { checkEntryCount } from '../storage/listing';
import { joinRemotePath } from '../storage/names';
import { bodyOf, type WebdavConfig } from '../storage/webdav-client';
import { readWhole } from '../transport/exchange';
import { urlOf } from './server';

const MEGABYTE = 2 ** 20;
/** Both count what comes out of a compressed answer. */
const LARGEST_LISTING = 256 * MEGABYTE;
const LARGEST_ENTRY = MEGABYTE / 4;

const FIRST_ENTRY = /<([\w.-]+:)?response[\s>]/;
const UP_TO_LAST_ENTRY = /^[^]*<\/([\w.-]+:)?response\s*>/;

const propfind = (client: WebDAVClient, url: string, Depth: string, signal?: AbortSignal) =>
  client.customRequest('/', {
    method: 'PROPFIND',
    url,
    headers: { Accept: 'text/plain,application/xml', Depth },
    signal,
  });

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

const pathOf = (address: string) =>
  posix.resolve('/', decodeURIComponent(address.replace(/^https?:\/\/[^/]+/, '')));

/** What a folder holds. */
export async function readFolder(
  client: WebDAVClient,
  config: WebdavConfig,
  path: string,
  signal: AbortSignal,
): Promise<FileStat[]> {
  const { parseXML, prepareFileFromProps } = await import('webdav');
  const url = urlOf(config, joinRemotePath(path, '')).href;
  const folder = pathOf(url);
  const members: FileStat[] = [];
  for await (const entries of readEntries(await propfind(client, url, '1', signal))) {
    const { multistatus } = await parseXML(`<multistatus>${entries}</multistatus>`);
    for (const { href, propstat } of multistatus.response) {
      if (!propstat) continue;
      const entry = prepareFileFromProps(propstat.prop, pathOf(href));
      if (entry.basename && (entry.type === 'file' || entry.filename !== folder)) members.push(entry);
    }
    checkEntryCount(members.length);
  }
  return members;
}

export async function statEntry(
  client: WebDAVClient,
  config: WebdavConfig,
  path: string,
  signal?: AbortSignal,
): Promise<FileStat> {
  const { parseStat, parseXML } = await import('webdav');
  const reply = await propfind(client, urlOf(config, path).href, '0', signal);
  const xml = await readWhole(bodyOf(reply), MEGABYTE);
  return parseStat(await parseXML(xml.toString()), path);
}

export const exists = (client: WebDAVClient, config: WebdavConfig, path: string): Promise<boolean> =>
  statEntry(client, config, path).then(
    () => true,
    (error: unknown) => {
      if (statusOf(error) === 404) return false;
      throw error;
    },
  );
