import type { IncomingMessage } from 'node:http';
import { setImmediate as letOthersRun } from 'node:timers/promises';
import { outsideReason } from '../core/reason';
import { readWhole } from '../transport/exchange';
import { EndpointFailure } from './failure';
import type { AiSettings } from './model-settings';
import { postJson } from './post';
import type { Exchange, RequestMessage, ToolDefinition } from './protocol';
import { readEventStream, readPlainReply } from './reply';

const CONNECT_TIMEOUT = 15_000;
const IDLE_TIMEOUT = 30_000;
const OVERALL_TIMEOUT = 300_000;

/** Characters. The longest answers and thoughts, each word in a chunk of its own, stay below. */
const LONGEST_STREAM = 64 * 2 ** 20;

async function* noticed(body: AsyncIterable<string>, onPiece: () => void) {
  let length = 0;
  for await (const piece of body) {
    length += piece.length;
    if (length > LONGEST_STREAM) throw new Error('应答过大，超过 64 MB');
    onPiece();
    yield piece;
  }
}

async function readReply(
  reply: IncomingMessage,
  onChunk: (text: string) => void,
  onPiece: () => void,
): Promise<Exchange> {
  if (reply.statusCode !== 200) {
    const words = (await readWhole(reply)).toString();
    const isPage = /^\s*</.test(words);
    throw new EndpointFailure(reply.statusCode!, (!isPage && words) || reply.statusMessage!);
  }
  const isStream = reply.headers['content-type']?.toLowerCase().includes('text/event-stream');
  return isStream
    ? readEventStream(noticed(reply.setEncoding('utf8'), onPiece), onChunk)
    : readPlainReply((await readWhole(reply)).toString(), onChunk);
}

/** Message by message: their images are many megabytes of text, and the main process has others to serve meanwhile. */
async function encodeRequest(model: string, messages: RequestMessage[], rest: object): Promise<Buffer[]> {
  const pieces = [Buffer.from(`{"model":${JSON.stringify(model)},"messages":[`)];
  for (const [index, message] of messages.entries()) {
    pieces.push(Buffer.from((index ? ',' : '') + JSON.stringify(message)));
    await letOthersRun();
  }
  return [...pieces, Buffer.from(`],${JSON.stringify(rest).slice(1)}`)];
}

/** One request to the chat endpoint, from the whole conversation to the whole answer. */
export async function streamRound(
  { baseUrl, apiKey, model, maxTokens, temperature }: AiSettings,
  messages: RequestMessage[],
  signal: AbortSignal,
  onChunk: (text: string) => void,
  tools: ToolDefinition[],
): Promise<Exchange> {
  signal.throwIfAborted();
  const stop = new AbortController();
  const stopAfter = (limit: number, reason: string) => setTimeout(() => stop.abort(new Error(reason)), limit);
  const overall = stopAfter(OVERALL_TIMEOUT, '请求超时（5分钟），请检查网络连接或 API 端点配置');
  let pause = stopAfter(CONNECT_TIMEOUT, '连接超时（15秒），请检查网络或 API 端点配置');
  const cancel = () => stop.abort(signal.reason);
  signal.addEventListener('abort', cancel);
  try {
    const body = await encodeRequest(model, messages, {
      stream: true,
      max_tokens: maxTokens,
      temperature,
      ...(tools.length && { tools }),
    });
    const reply = await postJson(`${baseUrl}/chat/completions`, apiKey, body, stop.signal);
    clearTimeout(pause);
    pause = stopAfter(IDLE_TIMEOUT, '响应中断（30秒无数据），请重试');
    return await readReply(reply, onChunk, () => pause.refresh());
  } catch (error) {
    if (stop.signal.aborted) throw stop.signal.reason;
    throw error instanceof EndpointFailure ? error : new Error(outsideReason(error), { cause: error });
  } finally {
    signal.removeEventListener('abort', cancel);
    clearTimeout(pause);
    clearTimeout(overall);
  }
}
