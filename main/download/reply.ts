import { posix } from 'node:path';
import type { Readable } from 'node:stream';
import type { HttpHeaders } from '@bridge/transport';
import type { AddLog, OnProgress } from '../task/manager';
import { parseFilename, resolveSavePath } from '../core/save-path';
import { megabytes, pipeToFile } from '../task/transfer';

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
  try {
    const fileName = name.wanted || parseFilename(reply.headers) || name.otherwise;
    const savePath = resolveSavePath(fileName);
    const totalSize = totalSizeOf(reply);
    addLog(`文件: ${fileName}`);
    addLog(`保存到: ${savePath}`);
    if (totalSize) addLog(`大小: ${megabytes(totalSize)} MB`);
    await pipeToFile(reply.stream, savePath, totalSize, signal, onProgress);
    addLog('下载完成');
    return { name: fileName, savePath };
  } finally {
    // A name that cannot be used fails before anything is read.
    reply.stream.destroy();
  }
}
