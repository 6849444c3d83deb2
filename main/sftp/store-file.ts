import { randomUUID } from 'node:crypto';
import { posix } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { PAGE_IDLE_LIMIT } from '../storage/idle-limit';
import type { LocalFile } from '../storage/local-files';
import { joinRemotePath } from '../storage/names';
import { hasStatus, isRefusal, type SftpChannel } from './channel';
import { withSftp, type Sftp } from './connection';
import { moveEntry } from './entries';
import { writeRemoteFile } from './pieces';

const NO_SUCH_FILE = 2;
const PERMISSION_DENIED = 3;
/** How long to wait before each try to reach a server whose connection has broken. */
const RETRY_MINUTES = [0, 1, 5, 30];

const failsWith = (request: Promise<unknown>, status: number) =>
  request.then(
    () => false,
    (error: unknown) => hasStatus(error, status),
  );

/** A name in the same folder, for a file that is not whole yet. */
const partialPath = (path: string) => joinRemotePath(posix.dirname(path), `.${randomUUID()}.part`);

/** Tries it with an empty file, since an account that may only upload could not even remove a whole one. */
async function tryRenaming(sftp: Sftp, path: string): Promise<boolean> {
  const [first, second] = [partialPath(path), partialPath(path)];
  if (await failsWith(sftp.unlink(first), PERMISSION_DENIED)) return false;
  try {
    await sftp.close(await sftp.openToWrite(first));
    await moveEntry(sftp, first, second);
    await sftp.unlink(second);
    return true;
  } catch (error) {
    if (isRefusal(error)) await sftp.unlink(first).catch(() => {});
    else void removeRest(sftp.credentialId, first, second);
    return false;
  }
}

/** By connection and folder: whether a file may get its name later. */
const renaming = new WeakMap<SftpChannel, Map<string, Promise<boolean>>>();

function allowsRenaming(sftp: Sftp, folder: string, path: string): Promise<boolean> {
  const known = renaming.get(sftp) ?? new Map<string, Promise<boolean>>();
  const outcome = known.get(folder) ?? tryRenaming(sftp, path);
  renaming.set(sftp, known.set(folder, outcome));
  return outcome;
}

/** On a connection of its own: that of a cancelled or broken upload is gone. */
async function removeRest(credentialId: number, ...paths: string[]): Promise<void> {
  const remove = async (sftp: SftpChannel) => {
    for (const path of paths)
      await sftp.unlink(path).catch((error: unknown) => {
        if (!isRefusal(error)) throw error;
      });
    return true;
  };
  for (const minutes of RETRY_MINUTES) {
    await pause(minutes * 60_000, undefined, { ref: false });
    if (await withSftp(credentialId, remove, { idleLimit: PAGE_IDLE_LIMIT }).catch(() => false)) return;
  }
}

export const isNameFree = (sftp: SftpChannel, path: string) => failsWith(sftp.lstat(path), NO_SUCH_FILE);

interface StoreOptions {
  onWritten?: (bytes: number) => void;
  /** The answer of `isNameFree`, where it has been asked already. */
  nameFree?: Promise<boolean>;
  /** For a file of a new folder: the older one in which that was made, whose rights it shares. */
  madeIn?: string;
}

/** Uploads a file. One that is new on the server has its name only when it is whole; another is written in place. */
export async function storeFile(
  sftp: Sftp,
  path: string,
  file: LocalFile,
  { onWritten, nameFree, madeIn }: StoreOptions = {},
): Promise<void> {
  const isFree = madeIn !== undefined || (await (nameFree ?? isNameFree(sftp, path)));
  if (isFree && (await allowsRenaming(sftp, madeIn ?? posix.dirname(path), path))) {
    const partial = partialPath(path);
    try {
      await writeRemoteFile(sftp, partial, file, onWritten);
      return await moveEntry(sftp, partial, path);
    } catch (error) {
      if (!isRefusal(error)) {
        void removeRest(sftp.credentialId, partial);
        throw error;
      }
      // Somebody has taken the name meanwhile.
      await sftp.unlink(partial).catch(() => {});
    }
  }
  await writeRemoteFile(sftp, path, file, onWritten);
}
