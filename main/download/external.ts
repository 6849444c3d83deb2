/*
 * Starts a transfer task that fetches an http or https address and saves the body of the reply.
 * The options are checked before `startTransfer`, so bad input throws to the caller and no task is
 * started. The job accepts status 200 alone and hands the stream to `saveReply`, whose path
 * becomes its result.
 */
import { posix } from 'node:path';
import type { WebContents } from 'electron';
import { parseUrl, percentDecoded } from '../core/urls';
import { startTransfer, wrapProgress } from '../task/transfer';
import { plainStreamRequest } from '../transport/outside';
import { checkFilename, checkOptions, filledText } from './checks';
import { saveReply } from './reply';

function checkUrl(value: unknown): URL {
  const url = parseUrl(filledText(value, 'url'));
  if (!url) throw new Error('url 格式无效');
  if (url.protocol !== 'http:' && url.protocol !== 'https:') throw new Error('仅支持 http 和 https 协议');
  return url;
}

/** Saves what an address anywhere answers. */
export function downloadExternal(page: WebContents, options: unknown): string {
  const given = checkOptions(options);
  const url = checkUrl(given.url);
  const wanted = checkFilename(given.filename);
  const lastName = posix.basename(url.pathname);
  // An address whose path is `/` has an empty last component and ends up as `download`. The task
  // shows this name, though a name in the reply's headers still goes before it when the file is
  // saved.
  const otherwise = percentDecoded(lastName) || lastName || 'download';

  return startTransfer({
    page,
    name: wanted || otherwise,
    type: 'download-external',
    data: { url: given.url },
    logTitle: '外部下载',
    async job(taskId, signal, onProgress, addLog) {
      addLog('正在连接...');
      const reply = await plainStreamRequest(url, { signal });
      if (reply.status !== 200) {
        // Nobody will read this body, so the stream is destroyed to let go of the connection.
        reply.stream.destroy();
        throw new Error(`下载失败 (HTTP ${reply.status})`);
      }
      const progress = wrapProgress(page, taskId, onProgress);
      const { savePath } = await saveReply(reply, { wanted, otherwise }, signal, progress, addLog);
      return savePath;
    },
  });
}
