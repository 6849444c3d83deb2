import { posix } from 'node:path';
import type { FileEntryWithStats, SFTPWrapper, Stats } from 'ssh2';
import { checkEntryCount } from '../storage/listing';

/** Status codes of the protocol. */
const END_OF_FILE = 1;
export const FAILURE = 4;

/** What fits into one request to OpenSSH. */
const CHUNK_SIZE = 254 * 1024;
const NEW_FILE_MODE = 0o644;
/** For a folder that is deleted or downloaded. */
const MAX_ENTRIES = 1_000_000;

export const hasStatus = (error: unknown, status: number) => (error as { code?: unknown }).code === status;

/** Whether the server has said no, rather than nothing. */
export const isRefusal = (error: unknown) => typeof (error as { code?: unknown }).code === 'number';

export const withoutDots = (entries: FileEntryWithStats[]) =>
  entries.filter(({ filename }) => filename !== '.' && filename !== '..');

/** What memory a folder's entry takes, in usual ones: a name may fill a whole reply. */
const weightOf = ({ filename, longname }: FileEntryWithStats) =>
  1 + Math.floor((filename.length + longname.length) / 1024);

/** Sends one request of the client and settles with its reply. */
export type Ask = <Reply = void>(
  send: (done: (error?: Error | null, reply?: Reply) => void) => void,
) => Promise<Reply>;

/** What the client has learnt about the server; it splits a longer request into several in a row. */
interface Limits {
  _maxReadLen?: number;
  _maxWriteLen?: number;
}

/** The requests of one SFTP channel as promises. */
export function wrapChannel(sftp: SFTPWrapper, ask: Ask) {
  const { _maxReadLen = CHUNK_SIZE, _maxWriteLen = CHUNK_SIZE } = sftp as Limits;
  const close = (handle: Buffer) => ask((done) => sftp.close(handle, done));

  /** With "." and "..", where the server lists them. */
  async function readdir(path: string, most = MAX_ENTRIES): Promise<FileEntryWithStats[]> {
    const handle = await ask<Buffer>((done) => sftp.opendir(path, done));
    // The typings leave the options out.
    const readSome = sftp.readdir.bind(sftp) as (...args: unknown[]) => void;
    const entries: FileEntryWithStats[] = [];
    let weight = 0;
    try {
      for (;;) {
        const some = await ask<FileEntryWithStats[]>((done) => readSome(handle, { full: true }, done));
        entries.push(...some);
        // Even replies without an entry must not go on for ever.
        weight += some.reduce((sum, entry) => sum + weightOf(entry), 0) || 1;
        checkEntryCount(weight, most);
      }
    } catch (error) {
      if (hasStatus(error, END_OF_FILE)) return entries;
      throw error;
    } finally {
      close(handle).catch(() => {});
    }
  }

  return {
    readSize: Math.min(CHUNK_SIZE, _maxReadLen),
    writeSize: Math.min(CHUNK_SIZE, _maxWriteLen),
    readdir,
    close,
    stat: (path: string) => ask<Stats>((done) => sftp.stat(path, done)),
    lstat: (path: string) => ask<Stats>((done) => sftp.lstat(path, done)),
    fstat: (handle: Buffer) => ask<Stats>((done) => sftp.fstat(handle, done)),
    mkdir: (path: string) => ask((done) => sftp.mkdir(path, done)),
    rmdir: (path: string) => ask((done) => sftp.rmdir(path, done)),
    unlink: (path: string) => ask((done) => sftp.unlink(path, done)),
    rename: (oldPath: string, newPath: string) => ask((done) => sftp.rename(oldPath, newPath, done)),
    /** Replaces what has the new name; only some servers offer it. */
    replace: (oldPath: string, newPath: string) =>
      ask((done) => sftp.ext_openssh_rename(oldPath, newPath, done)),
    openToRead: (path: string) => ask<Buffer>((done) => sftp.open(path, 'r', done)),
    /** Creates the file or empties it. */
    openToWrite: (path: string) => ask<Buffer>((done) => sftp.open(path, 'w', NEW_FILE_MODE, done)),
    /** Returns how many bytes came: perhaps fewer than fit, and none at the end of the file. */
    read: (handle: Buffer, into: Buffer, position: number) =>
      ask<number>((done) => sftp.read(handle, into, 0, into.length, position, done)),
    write: (handle: Buffer, bytes: Buffer, position: number) =>
      ask((done) => sftp.write(handle, bytes, 0, bytes.length, position, done)),
  };
}

export type SftpChannel = ReturnType<typeof wrapChannel>;

const isThere = (sftp: SftpChannel, path: string) =>
  sftp.lstat(path).then(
    () => true,
    () => false,
  );

const taken = (cause?: unknown) => new Error('同名文件或文件夹已存在', { cause });

/** For a request that needs a free name: of one that is taken, servers only say "Failure". */
export const unlessTaken = (sftp: SftpChannel, path: string) => async (error: unknown) => {
  throw hasStatus(error, FAILURE) && (await isThere(sftp, path)) ? taken(error) : error;
};

/** Gives an entry a free name. Left to themselves, many servers replace the file that has it. */
export async function renameSafely(sftp: SftpChannel, oldPath: string, newPath: string): Promise<void> {
  if (!(await isThere(sftp, newPath))) return sftp.rename(oldPath, newPath);
  // Where case does not tell names apart, it may be the entry itself: its folder lists it under the old name alone.
  if (oldPath.toLowerCase() !== newPath.toLowerCase()) throw taken();
  const siblings = await sftp.readdir(posix.dirname(newPath));
  if (siblings.some(({ filename }) => filename === posix.basename(newPath))) throw taken();
  await sftp.replace(oldPath, newPath).catch(() => sftp.rename(oldPath, newPath));
}

/** The attributes of a file to read or replace: of a folder, or of a link to one, servers only say "Failure". */
export async function statFile(sftp: SftpChannel, path: string): Promise<Stats> {
  const stats = await sftp.stat(path);
  if (stats.isDirectory()) throw new Error('该路径是文件夹，不是文件');
  return stats;
}
