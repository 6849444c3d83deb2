import { stat } from 'node:fs/promises';
import type { UploadFileOptions } from '@bridge/transport';
import { isObject } from '../core/checks';
import { parseJson } from '../core/json';
import { reasonOf } from '../core/reason';
import { megabytes } from '../task/transfer';
import { nodePeer } from './address';
import { sendFile } from './send-file';

export interface UploadOptions extends UploadFileOptions {
  signal?: AbortSignal;
  onProgress?: (pct: number, msg: string) => void;
}

function parseReply(text: string): Record<string, unknown> {
  const reply = parseJson(text);
  return isObject(reply) ? reply : { success: false, error: text.slice(0, 200) };
}

/** Puts a file of this computer into a folder of the node and returns its agent's reply. */
export async function uploadFile(
  nodeId: number,
  { localPath, path = '/', name, signal, onProgress }: UploadOptions,
): Promise<Record<string, unknown>> {
  const peer = await nodePeer(nodeId);
  const folder = path.replace(/^\/*/, '/');
  try {
    const { size } = await stat(localPath);
    const { text } = await sendFile(peer, {
      method: 'POST',
      path: `/file/upload?path=${encodeURIComponent(folder)}&name=${encodeURIComponent(name)}`,
      type: 'application/octet-stream',
      localPath,
      size,
      signal,
      onSent: (sent) =>
        onProgress?.(Math.round((sent / size) * 100), `${megabytes(sent)} / ${megabytes(size)} MB`),
    });
    return parseReply(text);
  } catch (error) {
    throw new Error(`文件上传失败: ${reasonOf(error)}`, { cause: error });
  }
}
