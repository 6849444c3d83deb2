import { parseJson } from '../core/json';
import { EndpointFailure } from './failure';
import type { AnswerPiece, EndpointReply, Exchange, ToolCall, ToolCallPiece } from './protocol';

const UNREADABLE_LENGTH = 300;

/** Some endpoints tell a failure, a used-up quota for example, with status 200 in place of an answer. */
function refuseFailure({ choices, error }: EndpointReply): void {
  if (choices?.length || !error) return;
  throw new EndpointFailure(
    200,
    (typeof error === 'string' ? error : error.message) || JSON.stringify(error),
  );
}

/** Gathers an answer from its pieces; text is passed on as it arrives. */
function gather(onChunk: (text: string) => void) {
  const toolCallsMap = new Map<number, ToolCall>();
  let content = '';
  let usage: unknown = null;

  function mergeToolCall({ index = 0, id, function: called }: ToolCallPiece): void {
    const call = toolCallsMap.get(index) ?? { id: '', name: '', arguments: '' };
    toolCallsMap.set(index, call);
    if (id) call.id = id;
    if (called?.name) call.name = called.name;
    call.arguments += called?.arguments ?? '';
  }

  return {
    add(piece: AnswerPiece, newUsage: unknown): void {
      if (newUsage) usage = newUsage;
      piece.tool_calls?.forEach(mergeToolCall);
      if (!piece.content) return;
      content += piece.content;
      onChunk(piece.content);
    },
    exchange: (): Exchange => ({
      content,
      toolCalls: [...toolCallsMap]
        .toSorted(([one], [other]) => one - other)
        .map(([, call]) => call)
        .filter(({ id, name }) => id && name),
      usage,
    }),
  };
}

/** The endpoint answered in one piece although a stream was wanted. */
export function readPlainReply(body: string, onChunk: (text: string) => void): Exchange {
  if (body.trimStart().startsWith('<')) throw new Error('API 端点返回的是网页，请检查凭证中的端点地址');
  const reply = parseJson(body) as EndpointReply | null;
  if (reply) refuseFailure(reply);
  if (!reply?.choices)
    throw new EndpointFailure(200, `API 返回了无法识别的内容: ${body.slice(0, UNREADABLE_LENGTH)}`);
  const answer = gather(onChunk);
  const { content, tool_calls } = reply.choices[0]?.message ?? {};
  answer.add({ content, tool_calls: tool_calls?.map((call, index) => ({ ...call, index })) }, reply.usage);
  return answer.exchange();
}

function parseEvent(line: string): EndpointReply | null {
  if (!line.startsWith('data:')) return null;
  try {
    return JSON.parse(line.slice('data:'.length)) as EndpointReply | null;
  } catch {
    // The end mark, or nothing that an answer is made of.
    return null;
  }
}

export async function readEventStream(
  body: AsyncIterable<string>,
  onChunk: (text: string) => void,
): Promise<Exchange> {
  const answer = gather(onChunk);
  let begun = '';
  for await (const piece of body) {
    const end = piece.lastIndexOf('\n');
    // Joined only once a line ends: each search through a long one costs its whole length.
    const lines = end < 0 ? [] : (begun + piece.slice(0, end)).split('\n');
    begun = end < 0 ? begun + piece : piece.slice(end + 1);
    for (const line of lines) {
      const chunk = parseEvent(line.trim());
      if (!chunk) continue;
      refuseFailure(chunk);
      if (chunk.choices?.[0]) answer.add(chunk.choices[0].delta ?? {}, chunk.usage);
    }
  }
  return answer.exchange();
}
