import type { FileEntryWithStats, SFTPWrapper, Stats } from 'ssh2';
import { checkEntryCount } from '../storage/listing';

/** A status code of the protocol. */
const END_OF_FILE = 1;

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
