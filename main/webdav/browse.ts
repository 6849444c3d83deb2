import type { WebDAVClient } from 'webdav';
import type { WebdavListing, WebdavListItem } from '@bridge/webdav';
import { statusOf } from '../core/reason';
import { listInSteps } from '../storage/listing';
import { inListingOrder, joinRemotePath } from '../storage/names';
import { exists, readFolder, statEntry, type Member } from './listing';
import { parentPath } from './paths';
import { attempt, checkStatus, clientFor, entryUrl, MULTI_STATUS, readConfig, urlOf } from './server';

function toListItem({ basename, type, size, lastmod, isUnreachable }: Member): WebdavListItem {
  const isDir = type === 'directory';
  const time = Date.parse(lastmod);
  return {
    name: basename,
    size: isDir ? 0 : size || 0,
    isDir,
    mtime: Number.isNaN(time) ? null : new Date(time).toISOString(),
    ...(isUnreachable && { isUnreachable }),
  };
}

export async function listDir(
  credentialId: number,
  path: string,
  signal: AbortSignal,
): Promise<WebdavListing> {
  const config = readConfig(credentialId);
  const client = await clientFor(config);
  const members = await attempt('读取目录', () => readFolder(client, config, path, signal));
  return { path, ...(await listInSteps(members, toListItem, inListingOrder)) };
}

export async function createDirectory(credentialId: number, remoteDir: string, folderName: string) {
  const config = readConfig(credentialId);
  const client = await clientFor(config);
  const path = joinRemotePath(remoteDir, folderName);
  await attempt('创建文件夹', async () => {
    if (await exists(client, config, path)) throw new Error('同名文件或文件夹已存在');
    await client.customRequest(path, { method: 'MKCOL', url: urlOf(config, `${path}/`).href });
  });
  return { path };
}

const UNKNOWN_DESTINATION = [400, 502];
/** What a repeated move meets where a proxy has lost the answer to the first. */
const ALREADY_MOVED = [404, 412];

/** Behind a proxy, many servers take the new address for another server's: some want its path alone, others http://. */
async function move(client: WebDAVClient, from: URL, to: URL): Promise<number> {
  let refusal: unknown;
  for (const Destination of new Set([to.href, to.pathname, to.href.replace(/^https:/, 'http:')])) {
    try {
      const headers = { Destination, Overwrite: 'F' };
      return (await client.customRequest('/', { method: 'MOVE', url: from.href, headers })).status;
    } catch (error) {
      const status = statusOf(error) ?? 0;
      if (!UNKNOWN_DESTINATION.includes(status))
        throw refusal && ALREADY_MOVED.includes(status) ? refusal : error;
      refusal ??= error;
    }
  }
  throw refusal;
}

/** The entry stays in its folder and replaces nothing. */
export async function renameEntry(credentialId: number, from: string, newName: string) {
  const config = readConfig(credentialId);
  const client = await clientFor(config);
  const to = joinRemotePath(parentPath(from), newName);
  await attempt('重命名', async () => {
    if (await exists(client, config, to)) throw new Error('目标名称已存在');
    const entry = await statEntry(client, config, from);
    // The new address is the server's own: a proxy may not translate it.
    const server = { ...config, url: new URL(config.url).origin };
    const destination = entryUrl(server, joinRemotePath(parentPath(entry.ownPath), newName), entry);
    const status = await move(client, entryUrl(config, from, entry), destination);
    if (status === MULTI_STATUS) throw new Error('部分内容未能移动');
    checkStatus(status);
  });
  return { from, to };
}
