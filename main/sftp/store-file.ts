import { randomUUID } from 'node:crypto';
import { posix } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { PAGE_IDLE_LIMIT } from '../storage/idle-limit';
import type { LocalFile } from '../storage/local-files';
import { joinRemotePath } from '../storage/names';
import { hasStatus, isRefusal, type SftpChannel } from './channel';
import { withSftp } from './connection';
import { writeRemoteFile } from './pieces';

const NO_SUCH_FILE = 2;
/** How long to wait before each try to reach a server whose connection has broken. */
const RETRY_MINUTES = [0, 1, 5, 30];

const isNew = (sftp: SftpChannel, path: string) =>
  sftp.lstat(path).then(
    () => false,
    (error: unknown) => hasStatus(error, NO_SUCH_FILE),
  );

/** On a connection of its own: that of a cancelled or broken upload is gone. */
async function removeRest(credentialId: number, path: string): Promise<void> {
  const remove = async (sftp: SftpChannel) => {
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

/** Uploads a file. One that is new on the server has its name only when it is whole; another is written in place. */
export async function storeFile(
  credentialId: number,
  sftp: SftpChannel,
  path: string,
  file: LocalFile,
  onWritten?: (bytes: number) => void,
): Promise<void> {
  if (await isNew(sftp, path)) {
    const partial = joinRemotePath(posix.dirname(path), `.${randomUUID()}.part`);
    try {
      await writeRemoteFile(sftp, partial, file, onWritten);
      return await sftp.rename(partial, path);
    } catch (error) {
      if (!isRefusal(error)) {
        void removeRest(credentialId, partial);
        throw error;
      }
      // Somebody has taken the name meanwhile, or the server allows no other one.
      await sftp.unlink(partial).catch(() => {});
    }
  }
  await writeRemoteFile(sftp, path, file, onWritten);
}
