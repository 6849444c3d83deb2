import type { RequestOptions } from 'node:http';
import { setImmediate as letOthersRun } from 'node:timers/promises';
import { outsideReason } from '../core/reason';
import { readWhole } from '../transport/exchange';
import { openLongRequest } from '../transport/outside';
import { EndpointFailure } from './failure';
import type { AiSettings } from './model-settings';
import { postJson } from './post';
import type { ContentPart, Exchange, RequestMessage } from './protocol';
import { readReply } from './reply';

const CONNECT_TIMEOUT = 15_000;
/** The upload, the loading of a model and its silent thinking take their time. */
const FIRST_DATA_TIMEOUT = 300_000;
const IDLE_TIMEOUT = 60_000;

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

/** Image by image: they are many megabytes of text, and the main process has others to serve meanwhile. */
async function* encodeList(items: (RequestMessage | ContentPart)[]): AsyncGenerator<string> {
  yield '[';
  for (const [index, item] of items.entries()) {
    if (index) yield ',';
    if ('content' in item && Array.isArray(item.content)) {
      const { content, ...rest } = item;
      yield `${JSON.stringify(rest).slice(0, -1)},"content":`;
      yield* encodeList(content);
      yield '}';
    } else yield JSON.stringify(item);
    await letOthersRun();
  }
  yield ']';
}

async function encodeRequest(model: string, messages: RequestMessage[], rest: object): Promise<Buffer[]> {
  const pieces = [Buffer.from(`{"model":${JSON.stringify(model)},"messages":`)];
  for await (const piece of encodeList(messages)) pieces.push(Buffer.from(piece));
  return [...pieces, Buffer.from(`,${JSON.stringify(rest).slice(1)}`)];
}

/** One limit at a time: for connecting, for the first data, and then for every pause. */
function limitTime(stop: AbortController) {
  let timer: NodeJS.Timeout | undefined;
  let hasBegun = false;
  function allow(milliseconds: number, reason: string): void {
    clearTimeout(timer);
    timer = setTimeout(() => stop.abort(new Error(reason)), milliseconds);
  }
  allow(CONNECT_TIMEOUT, '连接超时（15秒），请检查网络或 API 端点配置');
  return {
    connected: () => allow(FIRST_DATA_TIMEOUT, '模型在5分钟内没有开始回答，请稍后重试或更换模型'),
    begun(): void {
      if (!hasBegun) allow(IDLE_TIMEOUT, '响应中断（60秒无数据），请重试');
      hasBegun = true;
    },
    received: () => void (hasBegun && timer?.refresh()),
    end: () => clearTimeout(timer),
  };
}

/** One request to the chat endpoint, from the whole conversation to the whole answer. */
export async function streamRound(
  { baseUrl, apiKey, model }: AiSettings,
  messages: RequestMessage[],
  parameters: object,
  signal: AbortSignal,
  onChunk: (text: string) => void,
): Promise<Exchange> {
  signal.throwIfAborted();
  const stop = new AbortController();
  const cancel = () => stop.abort(signal.reason);
  signal.addEventListener('abort', cancel);
  const limit = limitTime(stop);
  const open = (url: URL, options: RequestOptions) =>
    openLongRequest(url, options).on('socket', (socket) =>
      socket.once(url.protocol === 'https:' ? 'secureConnect' : 'connect', limit.connected),
    );
  try {
    const body = await encodeRequest(model, messages, parameters);
    const reply = await postJson(`${baseUrl}/chat/completions`, apiKey, body, stop.signal, open);
    if (reply.statusCode !== 200) {
      const words = (await readWhole(reply)).toString();
      const isPage = /^\s*</.test(words);
      throw new EndpointFailure(reply.statusCode!, (!isPage && words) || reply.statusMessage!);
    }
    return await readReply(noticed(reply.setEncoding('utf8'), limit.received), (text) => {
      limit.begun();
      onChunk(text);
    });
  } catch (error) {
    if (stop.signal.aborted) throw stop.signal.reason;
    throw error instanceof EndpointFailure ? error : new Error(outsideReason(error), { cause: error });
  } finally {
    signal.removeEventListener('abort', cancel);
    limit.end();
    // An endpoint can refuse what is still being uploaded.
    stop.abort();
  }
}
