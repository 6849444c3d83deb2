import { chunk, startStream, streams, type ChatCall, type ChatReply } from './chat-endpoint';

type Request = ChatCall['body'];
/** How a service differs from the others of its protocol. */
export interface ChatService {
  /** What it streams before each answer. */
  thoughts?: object[];
  /** Its calls of tools. */
  calls?: object[];
  say?: (text: string) => object;
  reply?: (...deltas: object[]) => ChatReply;
}

const navigate = { name: 'get_page_nav', arguments: '{}' };

/** Answers like a service; a question that names the manual has it look there first. */
export function repliesAs({
  thoughts = [],
  calls = [{ index: 0, id: 'call-a', function: navigate }],
  say = (content) => ({ content }),
  reply = streams,
}: ChatService): (request: Request) => ChatReply {
  return (request) => {
    const { messages, tools } = request;
    const { role, content } = messages.at(-1)!;
    const looksUp = tools && role === 'user' && JSON.stringify(content).includes('手册');
    return reply(...thoughts, looksUp ? { tool_calls: calls } : say('好的。'));
  };
}

const thinks = (...thoughts: string[]) =>
  thoughts.map((reasoning_content) => ({ role: 'assistant', content: null, reasoning_content }));

/** Repeats the whole answer in its last chunk, beside a status. */
const minimax: ChatService = {
  reply:
    (...deltas) =>
    (response) => {
      startStream(response);
      for (const delta of deltas) response.write(chunk(delta));
      const choices = [{ index: 0, finish_reason: 'stop', message: deltas.at(-1) }];
      const last = { choices, base_resp: { status_code: 0, status_msg: '' } };
      response.end(`data: ${JSON.stringify(last)}\n\n`);
    },
};

/** The services that credentials have presets for, by the host of their address. */
export const PRESET_SERVICES: Record<string, ChatService> = {
  'open.bigmodel.cn': { thoughts: thinks('想') },
  'token-plan.cn-beijing.maas.aliyuncs.com': { thoughts: thinks('想') },
  'api.minimaxi.com': minimax,
};

/** Others that people enter. */
export const SERVICES = {
  Mistral: {
    say: (text) => ({
      content: [
        { type: 'thinking', thinking: [{ type: 'text', text: '想' }] },
        { type: 'text', text },
      ],
    }),
  },
  'a server that sends no ids': { calls: [{ index: 0, function: navigate }] },
  'a server that leaves the connection open': {
    reply:
      (...deltas) =>
      (response) => {
        startStream(response);
        response.write(`${deltas.map((delta) => chunk(delta)).join('')}data: [DONE]\n\n`);
      },
  },
  'a server that names no content type': {
    reply:
      (...deltas) =>
      (response) =>
        response.writeHead(200).end(deltas.map((delta) => chunk(delta)).join('')),
  },
  'a server that numbers all calls 0': {
    calls: [
      { index: 0, id: 'a', function: navigate },
      { index: 0, id: 'b', function: { name: 'get_skill', arguments: '{}' } },
    ],
  },
} satisfies Record<string, ChatService>;
