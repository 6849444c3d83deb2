/*
 * Imitates chat services of one protocol, each by its way of answering and by what it refuses. A
 * service is a plain record; `repliesAs` turns it into a function that takes a request body and
 * gives the `ChatReply` to send. A request meets the size limit first, then the rules, and after
 * them gets the thoughts, followed by a tool call or words. No state is kept between requests: the
 * rules judge the conversation as the client sends it back, so what a service streamed in one turn
 * is checked in the next.
 */
import { isDeepStrictEqual } from 'node:util';
import {
  answersJson,
  chunk,
  failsInStream,
  finishes,
  startStream,
  streams,
  type ChatCall,
  type ChatReply,
} from './chat-endpoint';

type Request = ChatCall['body'];
interface Answer {
  role: string;
  reasoning_content?: string;
  reasoning_details?: object[];
  tool_calls?: { function: { arguments: string }; extra_content?: unknown }[];
}

/** Refuses a request with status 400 and these words, or in a way of its own. */
type Rule = (request: Request) => string | ChatReply | false;

const answersIn = ({ messages }: Request) =>
  (messages as Answer[]).filter(({ role }) => role === 'assistant');

const PASS_BACK = 'The `reasoning_content` in the thinking mode must be passed back to the API.';

/**
 * Applies only to a request that offers tools, but then to each earlier answer, with or without
 * calls. A missing or empty thought is refused, while a single space passes.
 */
const wantsThoughts: Rule = (request) =>
  Boolean(request.tools) &&
  answersIn(request).some(({ reasoning_content }) => !reasoning_content) &&
  PASS_BACK;

/**
 * Stricter than the rule above: trimming turns ' ' into '', which is refused, and it holds without
 * tools too.
 */
const wantsNoBlankThoughts: Rule = (request) =>
  answersIn(request).some(({ reasoning_content }) => !reasoning_content?.trim()) && PASS_BACK;

/**
 * Answers without `tool_calls` may lack their thoughts. The index in the words is fixed and does
 * not follow the message at fault.
 */
const wantsThoughtsOfCalls: Rule = (request) =>
  answersIn(request).some(({ tool_calls, reasoning_content }) => tool_calls && !reasoning_content) &&
  'thinking is enabled but reasoning_content is missing in assistant tool call message at index 2';

/**
 * Looks for the key, not its value, so even an empty `reasoning_content` is refused.
 */
const takesNoThoughts: Rule = (request) =>
  answersIn(request).some((answer) => 'reasoning_content' in answer) &&
  'Extra inputs are not permitted: reasoning_content';

/**
 * One call without `extra_content` is enough for a refusal; what the field holds is not compared.
 */
const wantsSignatures: Rule = (request) =>
  answersIn(request).some(({ tool_calls }) => tool_calls?.some(({ extra_content }) => !extra_content)) &&
  'Function call is missing a thought_signature';

const DETAIL = { type: 'reasoning.text', format: 'google-gemini-v1', index: 0 };
const SIGNATURE = { type: 'reasoning.encrypted', data: 's', id: 'a', format: 'google-gemini-v1', index: 0 };

/**
 * The service streams the text as '查' and '导航', both with index 0, then the signature. The client
 * must send back two entries, the joined '查导航' and the untouched signature; three entries, another
 * order or an extra field fail the strict comparison.
 */
const wantsDetails: Rule = (request) =>
  answersIn(request).some(
    ({ tool_calls, reasoning_details }) =>
      tool_calls && !isDeepStrictEqual(reasoning_details, [{ ...DETAIL, text: '查导航' }, SIGNATURE]),
  ) && 'Gemini models require OpenRouter reasoning details to be preserved in each request.';

/**
 * The `s` flag lets the arguments span lines. '' is refused and '{}' passes, so a client that got
 * a call with empty arguments can't echo them as they came.
 */
const wantsObjects: Rule = (request) =>
  answersIn(request).some(({ tool_calls }) =>
    tool_calls?.some(({ function: called }) => !/^\{.*\}$/s.test(called.arguments)),
  ) && 'tool_use.input: Input should be a valid dictionary';

const renamesMaxTokens: Rule = ({ max_tokens }) =>
  max_tokens !== undefined &&
  "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.";

const takesNoLimit: Rule = ({ max_tokens, max_completion_tokens }) =>
  (max_tokens ?? max_completion_tokens) !== undefined &&
  `Unknown parameter: ${max_tokens ? 'max_tokens' : 'max_completion_tokens'}`;

/**
 * The limit itself is allowed: with 8192, a request for 8192 passes and one for 8193 is refused. A
 * missing `max_tokens` becomes NaN, which is never greater, and passes.
 */
const limits =
  (most: number, words: string): Rule =>
  ({ max_tokens }) =>
    Number(max_tokens) > most && words;

const wantsTemperature1: Rule = ({ temperature = 1 }) =>
  temperature !== 1 && 'invalid temperature: only 1 is allowed for this model';

/**
 * Even an empty list of tools is refused, since an array counts as true.
 */
const takesNoTools =
  (words: string): Rule =>
  ({ tools }) =>
    Boolean(tools) && words;

/** As the templates of Gemma and Mistral do. */
const wantsTurns: Rule = ({ messages }) => {
  const said = messages.filter(({ role }) => role !== 'system' && role !== 'tool');
  // Even places belong to the user, odd ones to the assistant. A user, an assistant with a call,
  // its tool result and another assistant leave user, assistant, assistant, which is refused for
  // place 2.
  const alternates = said.every(({ role }, place) => role === (place % 2 ? 'assistant' : 'user'));
  return !alternates && 'Conversation roles must alternate user/assistant/user/assistant/...';
};

/** A character counts as a token. */
const holds16K: Rule = ({ messages, max_tokens = 0 }) =>
  JSON.stringify(messages).length + Number(max_tokens) > 16_384 &&
  `This model's maximum context length is 16384 tokens. However, you requested ${max_tokens} output tokens.`;

/**
 * Searches all messages, so a word from an earlier turn keeps getting requests refused until the
 * client drops that turn.
 */
const bearsNoRisk =
  (refusal: string | ChatReply): Rule =>
  ({ messages }) =>
    /违禁/.test(JSON.stringify(messages)) && refusal;

/**
 * The same request without `stream` passes, so a client can still get its answer by asking again.
 */
const streamsToTheVerified: Rule = ({ stream }) =>
  Boolean(stream) &&
  answersJson(
    {
      error: {
        message: 'Your organization must be verified to stream this model.',
        type: 'invalid_request_error',
        param: 'stream',
        code: 'unsupported_value',
      },
    },
    400,
  );

/** How a service differs from the others of its protocol. */
export interface ChatService {
  rules?: Rule[];
  /** Characters of a conversation. A longer one gets status 413. */
  most?: number;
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
  rules = [],
  most = Infinity,
  thoughts = [],
  calls = [{ index: 0, id: 'call-a', function: navigate }],
  say = (content) => ({ content }),
  reply = streams,
}: ChatService): (request: Request) => ChatReply {
  return (request) => {
    const { messages, tools } = request;
    // Measured in characters of the JSON, quotes and brackets included; a length of exactly `most`
    // still passes.
    if (JSON.stringify(messages).length > most) return answersJson('Request Entity Too Large', 413);
    const refusal = rules.map((rule) => rule(request)).find(Boolean);
    // A rule's own reply goes out as it is; plain words are wrapped below as an error with status
    // 400.
    if (typeof refusal === 'function') return refusal;
    if (refusal) return answersJson({ error: { message: refusal } }, 400);
    const { role, content } = messages.at(-1)!;
    // After the lookup the last message has the role 'tool', so the next reply is words and the
    // exchange ends. `content` may be a string or a list of parts, and turning it into JSON lets
    // one search serve both.
    const looksUp = tools && role === 'user' && JSON.stringify(content).includes('手册');
    return reply(...thoughts, looksUp ? { tool_calls: calls } : say('好的。'));
  };
}

const thinks = (...thoughts: string[]) =>
  thoughts.map((reasoning_content) => ({ role: 'assistant', content: null, reasoning_content }));

const deepseek: ChatService = { rules: [wantsThoughts], thoughts: thinks('', '用户在', '打招呼') };
/**
 * Sends just an empty thought, yet refuses a call that comes back with one, so echoing what was
 * streamed is not enough.
 */
const mimo: ChatService = { rules: [wantsThoughtsOfCalls], thoughts: thinks('') };

/** Repeats the whole answer in its last chunk, beside a status. */
const minimax: ChatService = {
  reply:
    (...deltas) =>
    (response) => {
      startStream(response);
      for (const delta of deltas) response.write(chunk(delta));
      // Without `thoughts` there is one delta, so this message holds the whole answer again. A
      // client that adds it to the chunk before would show the answer twice.
      const choices = [{ index: 0, finish_reason: 'stop', message: deltas.at(-1) }];
      const last = { choices, base_resp: { status_code: 0, status_msg: '' } };
      response.end(`data: ${JSON.stringify(last)}\n\n`);
    },
};

/** New-api's, which it sends with every chunk. */
const EMPTY_ERROR = { message: '', type: '', param: '', code: null };

/** The services that credentials have presets for, by the host of their address. */
export const PRESET_SERVICES: Record<string, ChatService> = {
  'open.bigmodel.cn': { thoughts: thinks('想') },
  'token-plan.cn-beijing.maas.aliyuncs.com': { thoughts: thinks('想') },
  'api.deepseek.com': deepseek,
  'token-plan-cn.xiaomimimo.com': mimo,
  'api.xiaomimimo.com': mimo,
  'api.minimaxi.com': minimax,
};

/** Others that people enter. */
export const SERVICES = {
  Kimi: {
    rules: [wantsThoughtsOfCalls, wantsTemperature1],
    thoughts: thinks('想'),
  },
  'OpenAI since GPT-5': { rules: [renamesMaxTokens, wantsTemperature1, takesNoThoughts] },
  'a service that sends thoughts and takes none': { rules: [takesNoThoughts], thoughts: thinks('想') },
  'a service that wants the thoughts that it never sent': { rules: [wantsThoughts] },
  'a service that takes no blank for a thought': { rules: [wantsNoBlankThoughts], thoughts: thinks('想') },
  'a service that limits no answer': { rules: [takesNoLimit] },
  Gemini: {
    rules: [wantsSignatures],
    calls: [{ index: 0, id: 'a', function: navigate, extra_content: { google: { thought_signature: 's' } } }],
  },
  'Gemini 3 through OpenRouter': {
    rules: [wantsDetails],
    thoughts: [
      { reasoning_details: [{ ...DETAIL, text: '查' }] },
      { reasoning_details: [{ ...DETAIL, text: '导航' }] },
      { reasoning_details: [SIGNATURE] },
    ],
  },
  'Gemini on Vertex AI': {
    rules: [
      limits(
        65_536,
        'Unable to submit request because it has a maxOutputTokens value of 131072 but the supported range is from 1 (inclusive) to 65537 (exclusive).',
      ),
    ],
  },
  'Claude on Bedrock': {
    rules: [limits(8192, 'The maximum tokens you requested exceeds the model limit of 8192.')],
  },
  Claude: {
    rules: [wantsObjects],
    calls: [{ index: 0, id: 'a', function: { name: navigate.name, arguments: '' } }],
  },
  'OpenAI for organizations that it has not verified': {
    rules: [streamsToTheVerified],
    reply: (...deltas) => answersJson({ choices: [{ message: Object.assign({}, ...deltas) as object }] }),
  },
  Mistral: {
    rules: [wantsTurns],
    say: (text) => ({
      content: [
        { type: 'thinking', thinking: [{ type: 'text', text: '想' }] },
        { type: 'text', text },
      ],
    }),
  },
  'a model of 16K': { rules: [holds16K] },
  'a server that sends no ids': { calls: [{ index: 0, function: navigate }] },
  'a server that leaves the connection open': {
    reply:
      (...deltas) =>
      (response) => {
        startStream(response);
        // Nothing ends the response, so the client has to stop at [DONE] rather than wait for the
        // close.
        response.write(`${deltas.map((delta) => chunk(delta)).join('')}data: [DONE]\n\n`);
      },
  },
  'a server that names no content type': {
    // The reply has neither a content type nor a [DONE]; its end is the only sign that the answer
    // is complete.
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
  'a server that gives each piece of a call another id': {
    calls: [
      { index: 0, id: 'a', function: { name: navigate.name, arguments: '{' } },
      { index: 0, id: 'b', function: { arguments: '}' } },
    ],
  },
  'a gateway that repeats the arguments of a call': {
    calls: [
      { index: 0, id: 'a', function: navigate },
      { index: 0, function: { arguments: navigate.arguments } },
    ],
  },
  'a gateway with an empty error beside each choice': {
    reply:
      (...deltas) =>
      (response) => {
        startStream(response);
        // `error` stands at the top of each chunk, next to `choices`. A client that takes its mere
        // presence for a failure would lose the answer.
        response.end(deltas.map((delta) => chunk(delta, { error: EMPTY_ERROR })).join(''));
      },
  },
  "Ollama's gemma3": {
    rules: [takesNoTools('registry.ollama.ai/library/gemma3:latest does not support tools'), wantsTurns],
  },
  'vLLM as it starts': {
    rules: [takesNoTools('"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser')],
  },
  'GPT-5.6': {
    rules: [renamesMaxTokens, takesNoTools('Function tools with reasoning_effort are not supported')],
  },
  "SiliconFlow's models without tools": {
    rules: [takesNoTools('Function call is not supported for this model.')],
  },
} satisfies Record<string, ChatService>;

/** Services whose filter also reads the earlier conversation. */
export const FILTERS: Record<string, ChatService> = {
  DeepSeek: { rules: [bearsNoRisk('Content Exists Risk')] },
  MiniMax: {
    rules: [bearsNoRisk(answersJson({ error: { message: 'input new_sensitive (1026)' } }, 422))],
  },
  StepFun: {
    rules: [
      bearsNoRisk(
        answersJson({ error: { message: 'The content is blocked.', type: 'censorship_blocked' } }, 451),
      ),
    ],
  },
  Bailian: { rules: [bearsNoRisk(failsInStream('Input is blocked.', 'data_inspection_failed'))] },
  OpenRouter: {
    rules: [
      bearsNoRisk(
        answersJson(
          { error: { code: 403, message: 'Your input was flagged.', metadata: { flagged_input: '违禁' } } },
          403,
        ),
      ),
    ],
  },
  Gemini: { rules: [bearsNoRisk(finishes('content_filter: PROHIBITED_CONTENT'))] },
  Zhipu: { rules: [bearsNoRisk(finishes('sensitive'))] },
};
