import type { Stats } from 'ssh2';
import { readPieces } from '../core/read-file';
import type { LocalFile } from '../storage/local-files';
import type { SftpChannel } from './channel';
import type { Sftp } from './connection';
import { explainFailedWrite, openToWrite } from './entries';

/** What a channel carries without a reply. Waiting for each reply would reach a tenth of the speed over a long way. */
const WINDOW = 2 * 1024 * 1024;
/** Below this a file has arrived before a second channel is open. */
const LARGE_FILE = 4 * WINDOW;

interface OpenFile {
  channel: SftpChannel;
  handle: Buffer;
}

/** For a promise that is awaited later, or not at all once an earlier one has failed. */
function ahead<Result>(promise: Promise<Result>): Promise<Result> {
  promise.catch(() => {});
  return promise;
}

/** A server may send less than was asked for anywhere; only the end of the file makes this piece shorter. */
async function readPiece({ channel, handle }: OpenFile, position: number, length: number) {
  const piece = Buffer.allocUnsafe(length);
  let filled = 0;
  while (filled < length) {
    const count = await channel.read(handle, piece.subarray(filled), position + filled);
    if (!count) break;
    filled += count;
  }
  return { bytes: piece.subarray(0, filled), isLast: filled < length };
}

const release = ({ channel, handle }: OpenFile) => void ahead(channel.close(handle));

const isSameFile = (a: Stats, b: Stats) => a.size === b.size && a.mtime === b.mtime;

/** The same file on the second channel, unless it was replaced meanwhile. */
async function openAgain(sftp: Sftp, path: string, first: OpenFile): Promise<OpenFile | undefined> {
  const channel = await sftp.secondChannel();
  if (!channel) return undefined;
  const second = { channel, handle: await channel.openToRead(path) };
  const stats = await Promise.all([sftp.fstat(first.handle), channel.fstat(second.handle)]);
  if (isSameFile(...stats)) return second;
  release(second);
  return undefined;
}

/**
 * Reads a file until the server says that it ends: some report a size of 0, others grow. The client's window for a
 * channel is fixed, so a large file is read on two in turn.
 */
export async function* readRemoteFile(sftp: Sftp, path: string, size: number): AsyncGenerator<Buffer> {
  const first = { channel: sftp, handle: await sftp.openToRead(path) };
  const files: OpenFile[] = [first];
  const second = size >= LARGE_FILE ? openAgain(sftp, path, first).catch(() => undefined) : undefined;
  void second?.then((file) => file && files.push(file));

  const perChannel = Math.floor(WINDOW / sftp.readSize);
  const underWay: ReturnType<typeof readPiece>[] = [];
  let position = 0;
  let turn = 0;
  try {
    for (;;) {
      // The piece at the reported size finds the end; whatever lies beyond is read one piece at a time.
      while (!underWay.length || (position <= size && underWay.length < perChannel * files.length)) {
        const length = position < size ? Math.min(sftp.readSize, size - position) : sftp.readSize;
        underWay.push(ahead(readPiece(files[turn++ % files.length]!, position, length)));
        position += length;
      }
      const { bytes, isLast } = await underWay.shift()!;
      if (bytes.length) yield bytes;
      if (isLast) return;
    }
  } finally {
    release(first);
    void second?.then((file) => file && release(file));
  }
}

/** Replaces a remote file's contents; `onWritten` hears how many bytes the server has confirmed. */
export async function writeRemoteFile(
  sftp: SftpChannel,
  path: string,
  file: LocalFile,
  onWritten?: (bytes: number) => void,
): Promise<void> {
  const handle = await openToWrite(sftp, path);
  const underWay: Promise<number>[] = [];
  const confirmOldest = async () => {
    const written = await underWay.shift()!.catch(explainFailedWrite);
    onWritten?.(written);
  };
  let position = 0;
  for await (const piece of readPieces(file.handle, sftp.writeSize)) {
    const end = position + piece.length;
    underWay.push(ahead(sftp.write(handle, piece, position).then(() => end)));
    position = end;
    if (underWay.length * sftp.writeSize >= WINDOW) await confirmOldest();
  }
  // A server takes the requests for a file in their order, so this one need not wait for the replies to the others.
  const closed = ahead(sftp.close(handle));
  while (underWay.length) await confirmOldest();
  // Some servers store a file only now. After a failure before, the end of the connection closes it.
  await closed.catch(explainFailedWrite);
}
