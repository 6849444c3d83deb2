import { posix } from 'node:path';
import type { Readable } from 'node:stream';
import type { HttpHeaders } from '@bridge/transport';
import { parseFilename } from '../core/save-path';
import type { AddLog, OnProgress } from '../task/manager';
import { saveDownload } from '../task/transfer';

export interface Reply {
  headers: HttpHeaders;
  stream: Readable;
}

export const totalSizeOf = ({ headers }: Reply) =>
  Number.parseInt(String(headers['content-length']), 10) || 0;

/** The last component of a path or address, without its query. */
export const lastComponent = (path: string) => posix.basename(path.split('?')[0]!);

/** Saves a reply's body in the downloads folder, under the name that was asked for or that the reply gives. */
export async function saveReply(
  reply: Reply,
  name: { wanted: string; otherwise: string },
  signal: AbortSignal,
  onProgress: OnProgress,
  addLog: AddLog,
): Promise<{ name: string; savePath: string }> {
  const fileName = name.wanted || parseFilename(reply.headers) || name.otherwise;
  const transfer = { signal, onProgress, addLog };
  return {
    name: fileName,
    savePath: await saveDownload(reply.stream, fileName, totalSizeOf(reply), transfer),
  };
}
