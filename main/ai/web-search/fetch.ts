import { text } from 'node:stream/consumers';
import { outsideReason } from '../../core/reason';
import { postJson } from '../post';

const SEARCH_TIMEOUT = 15_000;
const ERROR_BODY_LENGTH = 300;

const isRefusal = (status: number) => status < 200 || status > 299;

/** One question to a search service; `label` names it in failures. */
export async function doFetch(url: string, body: object, apiKey: string, label: string): Promise<unknown> {
  const stop = new AbortController();
  const limit = setTimeout(() => stop.abort(), SEARCH_TIMEOUT);
  let status: number;
  let reply: string;
  try {
    const response = await postJson(url, apiKey, [Buffer.from(JSON.stringify(body))], stop.signal);
    status = response.statusCode!;
    reply = await text(response).catch((error: unknown) => {
      // A refusal stays one when its reason is cut off.
      if (isRefusal(status)) return '';
      throw error;
    });
  } catch (error) {
    if (stop.signal.aborted) throw new Error(`${label} 搜索请求超时（15秒无响应）`, { cause: error });
    // Nothing that the connection did.
    if (!(error as NodeJS.ErrnoException).code) throw error;
    throw new Error(`${label} 搜索请求网络错误：${outsideReason(error)}`, { cause: error });
  } finally {
    clearTimeout(limit);
  }
  if (isRefusal(status)) {
    const reason = reply && `：${reply.slice(0, ERROR_BODY_LENGTH)}`;
    throw new Error(`${label} 搜索请求失败（HTTP ${status}）${reason}`);
  }
  return JSON.parse(reply);
}
