import type { WebContents } from 'electron';
import { upload, transport, type HttpForwardOptions, type TransportResult } from '@bridge/transport';
import { membersOf } from '../core/checks';
import { handle, handleFrom, listen, logged, tell } from '../core/ipc';
import { checkNodeId } from './address';
import { toTransportResult } from './forward';
import { forwardRequest } from './request';
import { uploadFile } from './upload';
import { closeSocket, openSocket, sendToSocket } from './window-sockets';

const TITLE = '传输通道';

async function requestNode(node: unknown, options: unknown): Promise<TransportResult> {
  const nodeId = checkNodeId(node);
  const answer = logged(TITLE, `HTTP请求失败 节点 ${nodeId}: `, async () =>
    toTransportResult(await forwardRequest(nodeId, membersOf(options) as HttpForwardOptions)),
  );
  return answer();
}

/** Of the one upload that may run. */
let running: AbortController | null = null;

async function uploadToNode(
  page: WebContents,
  node: unknown,
  options: unknown,
): Promise<Record<string, unknown>> {
  const nodeId = checkNodeId(node);
  if (running) throw new Error('已有上传任务进行中，请先取消');
  const { signal } = (running = new AbortController());
  const { localPath, path, name } = membersOf(options);
  const send = logged(TITLE, `文件上传失败 节点 ${nodeId}: `, () =>
    uploadFile(nodeId, {
      localPath: String(localPath ?? ''),
      path: String(path ?? '/'),
      name: String(name ?? ''),
      signal,
      onProgress: (pct, msg) => tell(page, upload.uploadOnProgress, { pct, msg }),
    }),
  );
  try {
    return await send();
  } finally {
    running = null;
  }
}

function cancelUpload(): boolean {
  running?.abort(new Error('上传已取消'));
  return running !== null;
}

export function registerTransportIpc(): void {
  handle(transport.transportHttp, requestNode);
  listen(transport.wsOpen, openSocket);
  listen(transport.wsSend, (_page, id, data) => sendToSocket(id, data));
  listen(transport.wsClose, (_page, id) => closeSocket(id));
  handleFrom(upload.uploadFile, uploadToNode);
  handle(upload.uploadCancel, cancelUpload);
}
