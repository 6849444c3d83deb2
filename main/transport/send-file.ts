import { open, type FileHandle } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { messageOf } from '../core/ipc';
import { readExactly } from '../core/read-file';
import { exchange, readWhole, type Peer } from './exchange';

const PIECE = 512 * 1024;
/** Leaves room for the last report in ten a second. */
const REPORT_INTERVAL_MS = 120;

/** The file itself failed, not the way to the peer. */
export class FileReadError extends Error {}

export interface FileToSend {
  method: 'POST' | 'PUT';
  path: string;
  type: string;
  localPath: string;
  size: number;
  signal?: AbortSignal;
  /** Reported ten times a second at most, and always when all is read. */
  onSent?: (bytes: number) => void;
}

async function* readAndReport({ localPath, size, onSent }: FileToSend) {
  let file: FileHandle | undefined;
  let sent = 0;
  let reportedAt = 0;
  if (!size) return;
  try {
    file = await open(localPath);
    for await (const piece of readExactly(file, PIECE, size)) {
      yield piece;
      sent += piece.length;
      if (sent < size && Date.now() - reportedAt < REPORT_INTERVAL_MS) continue;
      reportedAt = Date.now();
      onSent?.(sent);
    }
  } catch (error) {
    throw new FileReadError(messageOf(error), { cause: error });
  } finally {
    await file?.close();
  }
}

/** Sends a file of this computer as the body of one request and returns the reply's text. */
export async function sendFile(peer: Peer, file: FileToSend): Promise<{ status: number; text: string }> {
  const { method, path, type, size, signal } = file;
  const reply = await exchange(peer, {
    method,
    path,
    headers: { 'content-type': type, 'content-length': size },
    body: Readable.from(readAndReport(file), { objectMode: false }),
    signal,
  });
  return { status: reply.statusCode!, text: (await readWhole(reply)).toString() };
}
