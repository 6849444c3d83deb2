import type { IncomingMessage } from 'node:http';
import { parseUrl } from '../core/urls';
import { requestOutside } from '../transport/outside';

/** Sends JSON, in pieces or whole, to a service that knows the operator by a key; answers when the reply begins. */
export function postJson(
  address: string,
  apiKey: string,
  body: Buffer[],
  signal: AbortSignal,
  open = requestOutside,
): Promise<IncomingMessage> {
  const url = parseUrl(address);
  if (!url || !/^https?:$/.test(url.protocol))
    throw new Error(`地址格式不正确，应以 http:// 或 https:// 开头: ${address}`);
  if (/[^ -~]/.test(apiKey)) throw new Error('API Key 含有中文等无效字符，请在凭证管理中重新填写');
  const options = {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      'Content-Length': body.reduce((length, piece) => length + piece.length, 0),
      Authorization: `Bearer ${apiKey}`,
    },
    signal,
  };
  return new Promise((resolve, reject) => {
    // A request that still waits for its connection does not tell that it was ended.
    signal.throwIfAborted();
    signal.addEventListener('abort', () => reject(signal.reason as Error));
    const request = open(url, options);
    request.on('response', resolve);
    request.on('error', reject);
    for (const piece of body) request.write(piece);
    request.end();
  });
}
