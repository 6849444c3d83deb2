import type { WebdavListing, WebdavListItem } from '@bridge/webdav';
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

/** The entry stays in its folder and replaces nothing. */
export async function renameEntry(credentialId: number, from: string, newName: string) {
  const config = readConfig(credentialId);
  const client = await clientFor(config);
  const to = joinRemotePath(parentPath(from), newName);
  await attempt('重命名', async () => {
    if (await exists(client, config, to)) throw new Error('目标名称已存在');
    const entry = await statEntry(client, config, from);
    const { status } = await client.customRequest(from, {
      method: 'MOVE',
      url: entryUrl(config, from, entry).href,
      headers: { Destination: entryUrl(config, to, entry).href, Overwrite: 'F' },
    });
    if (status === MULTI_STATUS) throw new Error('部分内容未能移动');
    checkStatus(status);
  });
  return { from, to };
}
