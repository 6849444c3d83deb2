import type { IncomingMessage } from 'node:http';
import { posix } from 'node:path';
import type { WebContents } from 'electron';
import { outsideReason, requestOutside } from '../transport/outside';
import type { StreamResult } from '../transport/request';
import { parseUrl } from '../core/urls';
import { checkFilename, checkOptions, filledText } from './checks';
import { saveReply } from './reply';
import { startTransfer, wrapProgress } from '../task/transfer';

const MAX_REDIRECTS = 5;

/** A GET without a client certificate; follows redirects. */
export async function plainStreamRequest(
  url: string | URL,
  { signal }: { signal?: AbortSignal } = {},
  redirectsLeft = MAX_REDIRECTS,
): Promise<StreamResult> {
  const address = new URL(url);
  const reply = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = requestOutside(address, { signal });
    request.on('response', resolve);
    request.on('error', (error) =>
      reject(signal?.aborted ? error : new Error(`连接失败: ${outsideReason(error)}`, { cause: error })),
    );
    request.end();
  });
  const status = reply.statusCode!;
  const { location } = reply.headers;
  if (status < 300 || status > 399 || !location || !redirectsLeft)
    return { status, headers: reply.headers, stream: reply };
  reply.destroy();
  return plainStreamRequest(new URL(location, address), { signal }, redirectsLeft - 1);
}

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
  const otherwise = posix.basename(url.pathname) || 'download';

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
        reply.stream.destroy();
        throw new Error(`下载失败 (HTTP ${reply.status})`);
      }
      const progress = wrapProgress(page, taskId, onProgress);
      const { savePath } = await saveReply(reply, { wanted, otherwise }, signal, progress, addLog);
      return savePath;
    },
  });
}
