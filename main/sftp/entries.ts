import { posix } from 'node:path';
import type { FileEntryWithStats, Stats } from 'ssh2';
import { DAMAGED_NAME, isDamaged } from '../task/tree';
import { hasStatus, type SftpChannel } from './channel';

/** All that servers say of a name that is taken, of a folder in place of a file, and of a full disk. */
const FAILURE = 4;

const isThere = (sftp: SftpChannel, path: string) =>
  sftp.lstat(path).then(
    () => true,
    () => false,
  );

const isFolder = (sftp: SftpChannel, path: string) =>
  sftp.stat(path).then(
    (stats) => stats.isDirectory(),
    () => false,
  );

const taken = (cause?: unknown) => new Error('同名文件或文件夹已存在', { cause });
const noFile = () => new Error('该路径是文件夹，不是文件');

type Siblings = FileEntryWithStats[];

/** Whether a path leads to the entry that was listed. A name may also have been stored damaged, and then does. */
export async function leadsToEntry(sftp: SftpChannel, path: string, siblings?: Siblings): Promise<boolean> {
  const name = posix.basename(path);
  if (!isDamaged(name)) return true;
  const entries = siblings ?? (await sftp.readdir(posix.dirname(path)));
  const { length } = entries.filter(({ filename }) => filename === name);
  return !length || (length === 1 && isThere(sftp, path));
}

export async function checkEntry(sftp: SftpChannel, path: string, siblings?: Siblings): Promise<void> {
  if (!(await leadsToEntry(sftp, path, siblings)))
    throw new Error(`${DAMAGED_NAME}，请通过 SSH 终端处理: ${path}`);
}

/** The attributes of a file that is to be read. */
export async function statFile(sftp: SftpChannel, path: string): Promise<Stats> {
  await checkEntry(sftp, path);
  const stats = await sftp.stat(path);
  if (stats.isDirectory()) throw noFile();
  return stats;
}

export function explainFailedWrite(error: unknown): never {
  if (!hasStatus(error, FAILURE)) throw error;
  throw new Error(`服务器未能写入，磁盘可能已满（${(error as Error).message}）`, { cause: error });
}

/** Creates the file or empties it. */
export const openToWrite = (sftp: SftpChannel, path: string): Promise<Buffer> =>
  sftp.openToWrite(path).catch(async (error: unknown) => {
    if (hasStatus(error, FAILURE) && (await isFolder(sftp, path))) throw noFile();
    return explainFailedWrite(error);
  });

export const createFolder = (sftp: SftpChannel, path: string): Promise<void> =>
  sftp.mkdir(path).catch(async (error: unknown) => {
    if (hasStatus(error, FAILURE) && (await isThere(sftp, path))) throw taken(error);
    explainFailedWrite(error);
  });

/** Returns whether the folder is new, and so empty. */
export async function ensureFolder(sftp: SftpChannel, path: string): Promise<boolean> {
  const isNew = await sftp.mkdir(path).then(
    () => true,
    () => false,
  );
  // A second refusal is explained.
  if (!isNew && !(await isFolder(sftp, path))) await createFolder(sftp, path);
  return isNew;
}

/**
 * Moves an entry in one step where the server can, and replaces what has the new name. Asked for a plain renaming, OpenSSH
 * makes a second link to a file, which programs that wait for new files there don't notice.
 */
export const moveEntry = (sftp: SftpChannel, oldPath: string, newPath: string): Promise<void> =>
  sftp.replace(oldPath, newPath).catch(() => sftp.rename(oldPath, newPath));

/** Gives an entry a free name. Left to themselves, many servers replace the file that has it. */
export async function renameEntry(sftp: SftpChannel, oldPath: string, newPath: string): Promise<void> {
  await checkEntry(sftp, oldPath);
  if (!(await isThere(sftp, newPath))) return sftp.rename(oldPath, newPath);
  // Where case does not tell names apart, it may be the entry itself: its folder lists it under the old name alone.
  if (oldPath.toLowerCase() !== newPath.toLowerCase()) throw taken();
  const siblings = await sftp.readdir(posix.dirname(newPath));
  if (siblings.some(({ filename }) => filename === posix.basename(newPath))) throw taken();
  await moveEntry(sftp, oldPath, newPath);
}
