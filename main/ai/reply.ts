import { randomUUID } from 'node:crypto';
import { isPlainObject } from '../core/checks';
import { parseJson } from '../core/json';
import { EndpointFailure } from './failure';
import type {
  AnswerPiece,
  EndpointReply,
  Exchange,
  ReasoningDetail,
  ToolCall,
  ToolCallPiece,
} from './protocol';

const UNREADABLE_LENGTH = 300;

/** Some endpoints tell a failure, a used-up balance for example, with status 200, each in its own way. */
function refuseFailure(reply: EndpointReply): void {
  const { error, base_resp: base } = reply;
  const told =
    error ||
    (reply.object === 'error' && reply) ||
    (base?.status_code && { message: base.status_msg, code: base.status_code });
  // An object of empty values tells nothing.
  if (!told || !Object.values(told).some(Boolean)) return;
  const { message, code } = typeof told === 'string' ? { message: told } : told;
  const status = typeof code === 'number' && code >= 400 && code < 600 ? code : 200;
  const words = JSON.stringify(told);
  throw new EndpointFailure(status, words, message || words);
}

/** Some models list their thoughts and their text as parts. */
const textOf = (content: AnswerPiece['content']) =>
  Array.isArray(content)
    ? content.map(({ type, text }) => (type === 'text' && text) || '').join('')
    : (content ?? '');

/** Whether a field of a piece holds text or thoughts, which have many names. */
const isText = ([name, value]: [string, { length?: number } | null]) =>
  name !== 'role' && name !== 'tool_calls' && Boolean(value?.length);

/** Nine letters and digits are an id to every model. */
const newId = () => randomUUID().slice(-9);

/** Some gateways repeat the arguments of a call in its last piece. */
function withoutRepetition(text: string): string {
  const half = text.slice(0, text.length / 2);
  return half + half === text && isPlainObject(parseJson(half)) ? half : text;
}

/** Text comes in pieces, a signature with the last of them. */
function addDetail(details: ReasoningDetail[], piece: ReasoningDetail): void {
  const last = details.at(-1);
  if (!last || piece.data || piece.type !== last.type || piece.index !== last.index)
    return void details.push(piece);
  const { text, summary } = last;
  Object.assign(last, piece);
  if (text) last.text = text + (piece.text ?? '');
  if (summary) last.summary = summary + (piece.summary ?? '');
}

/** Gathers an answer from its pieces. Text is passed on as it arrives, a thought as an empty text. */
function gather(onChunk: (text: string) => void) {
  const calls: { index: number; call: ToolCall }[] = [];
  let content = '';
  let thoughts: string | undefined;
  const details: ReasoningDetail[] = [];
  let finishReason = '';
  let usage: unknown = null;

  function mergeToolCall(piece: ToolCallPiece, place: number): void {
    const { index = place, id, function: called, extra_content } = piece;
    let call = calls.findLast((known) => known.index === index)?.call;
    // Some servers number all calls alike; others give each piece of one call a new id, but only the first a name.
    if (!call || (id && call.id && id !== call.id && called?.name)) {
      call = { id: '', name: '', arguments: '' };
      calls.push({ index, call });
    }
    if (id) call.id = id;
    if (called?.name) call.name = called.name;
    if (extra_content) call.extra_content = extra_content;
    call.arguments += called?.arguments ?? '';
  }

  function add(piece: AnswerPiece): void {
    if (typeof piece.reasoning_content === 'string') thoughts = (thoughts ?? '') + piece.reasoning_content;
    if (Array.isArray(piece.reasoning_details))
      for (const detail of piece.reasoning_details) addDetail(details, detail);
    piece.tool_calls?.forEach(mergeToolCall);
    const text = textOf(piece.content);
    content += text;
    if (Object.entries(piece).some(isText)) onChunk(text);
  }

  return {
    /** A failure comes after what had arrived. */
    read(reply: EndpointReply, part: 'message' | 'delta'): void {
      const choice = reply.choices?.[0];
      if (choice) {
        add(choice[part] ?? {});
        finishReason = choice.finish_reason || finishReason;
        usage = reply.usage || usage;
      }
      refuseFailure(reply);
      // A filter that lets no word through refuses the question.
      if (!content && /^(content_filter|sensitive)\b/.test(finishReason))
        throw new EndpointFailure(200, 'content_filter', finishReason);
    },
    exchange: (): Exchange => ({
      content,
      thoughts,
      details: details.length ? details : undefined,
      toolCalls: calls
        .toSorted((one, other) => one.index - other.index)
        .filter(({ call }) => call.name)
        .map(({ call }) => ({
          ...call,
          id: call.id || newId(),
          arguments: withoutRepetition(call.arguments),
        })),
      finishReason,
      usage,
    }),
  };
}

/** The endpoint answered in one piece although a stream was wanted. */
function readPlainReply(body: string, onChunk: (text: string) => void): Exchange {
  const reply = parseJson(body) as EndpointReply | null;
  const answer = gather(onChunk);
  answer.read(reply ?? {}, 'message');
  if (!reply?.choices)
    throw new EndpointFailure(200, `API 返回了无法识别的内容: ${body.trim().slice(0, UNREADABLE_LENGTH)}`);
  return answer.exchange();
}

async function* linesOf(body: AsyncIterable<string>): AsyncGenerator<string> {
  let begun = '';
  for await (const piece of body) {
    const end = piece.lastIndexOf('\n');
    // Joined only once a line ends: each search through a long one costs its whole length.
    if (end >= 0) yield* (begun + piece.slice(0, end)).split('\n');
    begun = end < 0 ? begun + piece : piece.slice(end + 1);
  }
  yield begun;
}

const EVENT_LINE = /^\s*(data|error|event|id|retry|):(.*)/s;

/** Reads a whole answer. Whether it is a stream shows in its lines; endpoints name the wrong content type, or none. */
export async function readReply(
  body: AsyncIterable<string>,
  onChunk: (text: string) => void,
): Promise<Exchange> {
  const answer = gather(onChunk);
  let plain = '';
  let isStream = false;
  for await (const line of linesOf(body)) {
    if (!isStream && /^\s*</.test(line))
      throw new Error('API 端点返回的是网页。它的地址通常以 /v1 结尾，请在凭证管理中检查');
    const [, field, value = ''] = EVENT_LINE.exec(line) ?? [];
    isStream ||= field !== undefined;
    if (!isStream) plain += `${line}\n`;
    // Some servers leave the connection open after this.
    if (value.trim() === '[DONE]') break;
    if (field !== 'data' && field !== 'error') continue;
    const told = parseJson(value) as EndpointReply | null;
    const event = field === 'error' ? { error: told ?? value } : told;
    if (event) answer.read(event, 'delta');
  }
  return isStream || !plain.trim() ? answer.exchange() : readPlainReply(plain, onChunk);
}
