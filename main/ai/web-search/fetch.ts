/*
 * Sends one search request and returns the parsed reply, or throws an error whose message can be
 * shown as it is. Timeout, broken connection, refusal by status and unreadable reply each get
 * their own wording.
 */
import { parseJson } from '../../core/json';
import { outsideReason } from '../../core/reason';
import { readWhole } from '../../transport/exchange';
import { postJson } from '../post';
import type { WebSearchContext } from './context';

const SEARCH_TIMEOUT = 15_000;
const ERROR_BODY_LENGTH = 300;

export interface SearchRequest extends WebSearchContext {
  signal: AbortSignal;
}

const isRefusal = (status: number) => status < 200 || status > 299;

/** One question to a search service; `label` names it in failures. */
export async function doFetch(
  url: string,
  body: object,
  { apiKey, signal }: SearchRequest,
  label: string,
): Promise<unknown> {
  // Kept apart from the caller's signal, so that the handler below can tell a timeout from a
  // search that was stopped.
  const stop = new AbortController();
  const limit = setTimeout(() => stop.abort(), SEARCH_TIMEOUT);
  let status: number;
  let reply: string;
  try {
    const ending = AbortSignal.any([stop.signal, signal]);
    const response = await postJson(url, apiKey, [Buffer.from(JSON.stringify(body))], ending);
    // Set before the body is read, because the handler for a broken body needs it.
    status = response.statusCode!;
    reply = await readWhole(response).then(String, (error: unknown) => {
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
    // Runs only after the body has been read, so the fifteen seconds cover the whole exchange.
    clearTimeout(limit);
  }
  if (isRefusal(status)) {
    // With an empty reply this stays an empty string, and the message ends after the status.
    const reason = reply && `：${reply.slice(0, ERROR_BODY_LENGTH)}`;
    throw new Error(`${label} 搜索请求失败（HTTP ${status}）${reason}`);
  }
  const answer = parseJson(reply);
  if (!answer) throw new Error(`${label} 搜索服务返回了无法识别的内容`);
  return answer;
}
