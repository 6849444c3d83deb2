/*
 * Starts a transfer task that sends the checked remote path to a node as the request path and
 * saves what comes back. The reply's stream has one reader: on status 200 `saveReply` takes it
 * whole, otherwise `explanation` reads its beginning for the error message. Input is checked
 * before the task starts, so a bad option throws to the caller.
 */
import type { Readable } from 'node:stream';
import type { WebContents } from 'electron';
import { logger } from '../core/logger';
import { startTransfer, wrapProgress } from '../task/transfer';
import { streamRequest } from '../transport/request';
import { absolutePath, checkFilename, checkOptions, filledText } from './checks';
import { lastComponent, saveReply } from './reply';

/** Enough for the text of an error page, whose body may never end. */
const REFUSAL_LENGTH = 8192;

async function readBeginning(stream: Readable): Promise<string> {
  let beginning = '';
  // With an encoding set the pieces are strings, and a character split between two chunks stays
  // whole.
  for await (const piece of stream.setEncoding('utf8')) {
    beginning += piece;
    // Leaving the loop early also destroys the stream, so a body without end does not keep its
    // connection.
    if (beginning.length >= REFUSAL_LENGTH) break;
  }
  // The last piece may overshoot the limit, hence the cut.
  return beginning.slice(0, REFUSAL_LENGTH);
}

/** What a refusal says, without the markup of an error page. */
async function explanation(stream: Readable): Promise<string> {
  // A body that breaks off counts as empty, so the HTTP status is still reported.
  const body = await readBeginning(stream).catch(() => '');
  return body
    .replace(/<[^>]*>/g, '')
    .trim()
    .slice(0, 100);
}

/** Saves what a node's agent answers under a path. */
export function downloadNodeFile(page: WebContents, options: unknown): string {
  const given = checkOptions(options);
  const nodeId = filledText(given.nodeId, 'nodeId');
  const remotePath = absolutePath(given.path, 'remotePath');
  const wanted = checkFilename(given.filename);
  const otherwise = lastComponent(remotePath);

  return startTransfer({
    page,
    name: wanted || otherwise,
    type: 'download',
    data: { nodeId, remotePath },
    logTitle: '下载任务',
    async job(taskId, signal, onProgress, addLog) {
      addLog('正在连接被控节点...');
      const reply = await streamRequest(Number(nodeId), { path: remotePath, signal });
      if (reply.status !== 200) {
        const reason = await explanation(reply.stream);
        // An empty reason adds nothing, not even the colon.
        throw new Error(`下载失败 (HTTP ${reply.status})${reason && `: ${reason}`}`);
      }
      const progress = wrapProgress(page, taskId, onProgress);
      const { name, savePath } = await saveReply(reply, { wanted, otherwise }, signal, progress, addLog);
      logger.info('下载任务', `下载完成: ${name} -> ${savePath}`);
      return savePath;
    },
  });
}
