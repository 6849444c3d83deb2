/*
 * Plays whole conversations through the window's `useAiChat`, the request handlers of the main
 * process and a local HTTP endpoint that imitates chat services. A question goes from `chat.send`
 * through the stubbed `aiChat` to the endpoint, and the events come back through `page.send` to
 * the listeners that the chat registered. A test first calls `choose`, which ties a new model to
 * the service it should behave like, and then asks. The chat, the endpoint and its list of calls
 * are shared by the tests, so `afterEach` empties them.
 */
import { Agent } from 'node:http';
import { setImmediate as letOthersRun } from 'node:timers/promises';
import type { WebContents } from 'electron';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { ai } from '@bridge/ai';
import type { Api } from '@bridge/api';
import {
  answersJson,
  chunk,
  fallsSilent,
  finishes,
  startChatEndpoint,
  startStream,
  type ChatReply,
} from '@test/peers/chat-endpoint';
import { FILTERS, PRESET_SERVICES, repliesAs, SERVICES, type ChatService } from '@test/peers/chat-services';
import { requestFrom, send } from '@test/request';
import { stubApi } from '@test/stub-api';
import { registerAiIpc } from '../../../main/ai/requests';
import { database } from '../../../main/core/database';
import { logger } from '../../../main/core/logger';
import { create } from '../../../main/credential/store';
import { aiOpenaiForm } from '../../pages/cloud/credential/forms/ai-model';
import type { AiChatEntry } from './entries';
import { useAiChat } from './useAiChat';

// The window's own conversation, the main process's own engine, and endpoints as people meet them.

vi.mock('electron', () => import('@test/electron-stub'));
// `confirmed` agrees at once, so that `clearMessages` really clears after each test. `toast` has
// `success` alone: an import that fails reaches for the absent `error`, and the test breaks
// instead of going on.
vi.mock('@/lib/feedback', async (original) => ({
  ...(await original<object>()),
  toast: { success: () => {} },
  confirmed: async () => true,
}));

/**
 * One listener for each channel, filled when `useAiChat()` runs below.
 */
const listeners = new Map<string, (event: unknown) => void>();
/**
 * Takes the place of the window's contents: an event reaches its listener synchronously, and one
 * on a channel without a listener throws.
 */
const page = {
  isDestroyed: () => false,
  send: (channel: string, event: unknown) => listeners.get(channel)!(event),
} as unknown as WebContents;
/**
 * Derived from the bridge's own table, so that an event added there is wired here as well.
 */
const events = Object.entries(ai).flatMap(([name, { kind, channel }]) =>
  kind === 'event' ? [[name, (listener: () => void) => void listeners.set(channel, listener)]] : [],
);
const files = { aiExportMessages: vi.fn(async () => true), aiImportMessages: vi.fn() };
stubApi({
  ...(Object.fromEntries(events) as Partial<Api>),
  ...files,
  // Electron copies arguments by structured clone, which throws on a Vue proxy. The clone keeps
  // that condition: the history must be made of plain objects.
  aiChat: (request) => requestFrom(page, 'aiChat', structuredClone(request)),
  aiChatCancel: (requestId) => send('aiChatCancel', requestId),
  onAskAi: () => () => {},
});
/**
 * Has to follow `stubApi`, as the first call registers its listeners on `api` immediately.
 */
const chat = useAiChat();

const services = new Map<string, ChatService>();
/**
 * The model's name in the request decides who answers, so one endpoint can play all services.
 */
const endpoint = await startChatEndpoint((request) => repliesAs(services.get(request.model)!)(request));
beforeAll(async () => {
  logger.init();
  await database.init();
  registerAiIpc();
});
// Spies on `page.send` go first, so that clearing and the next test meet the real one. Clearing
// also abandons a turn still under way, and the list of calls is emptied in place because the
// endpoint goes on using it.
afterEach(async () => {
  vi.restoreAllMocks();
  await chat.clearMessages();
  endpoint.calls.length = 0;
});
afterAll(async () => {
  await endpoint.stop();
  database.close();
});

/** Chooses a new model, of which the console knows nothing yet. */
function choose(service: ChatService = {}, config: object = {}): number {
  const model = crypto.randomUUID();
  services.set(model, service);
  // `config` may override the endpoint's address and `maxTokens`, but `model` comes last: a
  // preset's own model name would find nothing in `services`.
  const { id } = create({
    name: model,
    type: 'ai-openai',
    config: JSON.stringify({ ...endpoint.config, maxTokens: 131072, ...config, model }),
    enabled: 1,
  });
  chat.credentialId.value = id;
  return id;
}

/**
 * Polls, because a turn ends by an event and no promise tells of it.
 */
const hasEnded = () =>
  vi.waitFor(() => expect(chat.streaming.value).toBe(false), { timeout: 20_000, interval: 5 });

/**
 * `send` resolves once the request has its id, which can be long before the answer is complete;
 * hence the second wait.
 */
async function ask(question: string): Promise<void> {
  chat.inputText.value = question;
  await chat.send();
  await hasEnded();
}

/**
 * Tool rows become "name: status", and empty replies vanish, such as the one left standing above a
 * tool's row.
 */
const shown = () =>
  chat.messages.value.flatMap(({ content, toolName, toolStatus }) =>
    toolName ? [`${toolName}: ${toolStatus}`] : content ? [content] : [],
  );
const lastRequest = () => JSON.stringify(endpoint.calls.at(-1)!.body);

/**
 * The first three questions may cost extra requests while it is found out what the model accepts.
 * The fourth must need exactly one, so what was learned has to be remembered.
 */
async function answersThreeTimes(...looksUp: string[]): Promise<void> {
  for (const question of ['你好', '手册怎么说？', '谢谢']) await ask(question);
  expect(shown()).toEqual(['你好', '好的。', '手册怎么说？', ...looksUp, '好的。', '谢谢', '好的。']);
  endpoint.calls.length = 0;
  await ask('再见');
  expect(endpoint.calls).toHaveLength(1);
}

const NAVIGATION = '查阅页面导航: done';
const preset = aiOpenaiForm.fields.find(({ name }) => name === 'preset')!;
const presets = preset.options!.map(({ value }) => preset.settled!({ preset: value })!);

// The preset's address is only used to pick the behaviour by its host; the request itself must go
// to the local endpoint.
test.each(presets)('the preset $model at $baseUrl is answered again and again', async (values) => {
  const { baseUrl, ...config } = values;
  choose(PRESET_SERVICES[new URL(String(baseUrl)).host], config);
  await answersThreeTimes(NAVIGATION);
});

/**
 * Only what differs from the single look-up of `NAVIGATION`. An empty list means that the answer
 * comes without any, and `??` lets it stand.
 */
const LOOK_UPS: Record<string, string[]> = {
  'a server that numbers all calls 0': [NAVIGATION, '查阅使用技巧: done'],
  "Ollama's gemma3": [],
  'vLLM as it starts': [],
  'GPT-5.6': [],
  "SiliconFlow's models without tools": [],
};
test.each(Object.entries<ChatService>(SERVICES))('%s is answered again and again', async (name, service) => {
  choose(service);
  await answersThreeTimes(...(LOOK_UPS[name] ?? [NAVIGATION]));
});

test('a model without tools is told so', async () => {
  choose(SERVICES['vLLM as it starts']);
  await ask('你好');
  // The first request offers tools and is refused; the second leaves them out, and its system
  // message says that there are none.
  expect(
    endpoint.calls.map(({ body }) => [
      Boolean(body.tools),
      /没有任何可用的工具/.test(String(body.messages[0]!.content)),
    ]),
  ).toEqual([
    [true, false],
    [false, true],
  ]);
});

test('thoughts go back to their own model, and nowhere else', async () => {
  const deepseek = choose(PRESET_SERVICES['api.deepseek.com']);
  await ask('手册？');
  expect(shown().join()).not.toContain('打招呼');
  // The export is the JSON of the messages, so thoughts must be kept where neither the rows nor
  // that JSON show them.
  await chat.handleExport();
  expect(files.aiExportMessages).toHaveBeenCalledWith(expect.not.stringContaining('打招呼'));

  choose(SERVICES['OpenAI since GPT-5']);
  await ask('谢谢');
  expect(lastRequest()).not.toContain('打招呼');

  chat.credentialId.value = deepseek;
  await ask('再见');
  // Back at the first model, its own answer carries its thoughts again, while the answer that the
  // other model gave has a single space in their place.
  const answers = endpoint.calls.at(-1)!.body.messages.filter(({ role }) => role === 'assistant');
  expect(answers).toMatchObject([{ reasoning_content: '用户在打招呼' }, { reasoning_content: ' ' }]);
  expect(shown().filter((text) => text === '好的。')).toHaveLength(3);
});

test.each(Object.entries(FILTERS))(
  'a question that %s refuses blocks no later one',
  async (_name, service) => {
    choose(service);
    for (const question of ['你好', '有违禁', '谢谢', '再见']) await ask(question);
    expect(shown()).toEqual([
      '你好',
      '好的。',
      '有违禁',
      expect.stringMatching(/^\[请求失败\] 内容被服务商拦截/),
      '谢谢',
      '好的。',
      '再见',
      '好的。',
    ]);
    // Dropping the whole history would get past the filter too; the harmless first question must
    // still be sent.
    expect(lastRequest()).toContain('你好');
  },
);

test.each<[name: string, ChatService]>([
  ['DeepSeek', PRESET_SERVICES['api.deepseek.com']!],
  ...Object.entries<ChatService>(SERVICES),
  ...Object.entries(FILTERS),
])('an imported conversation goes on at %s', async (_name, service) => {
  choose(service);
  // Opens with an assistant's message, and its refused question can be told only by the error
  // behind it: the mark `isRefused` is absent.
  const entries: AiChatEntry[] = [
    { role: 'assistant', content: '欢迎' },
    { role: 'user', content: '说违禁的话' },
    { role: 'assistant', content: '[请求失败] Content Exists Risk', isError: true },
    { role: 'user', content: '一' },
    { role: 'assistant', content: '二' },
  ];
  files.aiImportMessages.mockResolvedValueOnce(JSON.stringify(entries));
  await chat.handleImport();
  await ask('你好');
  expect(shown().slice(-2)).toEqual(['你好', '好的。']);
});

test('after a failure and a stop before the first word, the roles still alternate', async () => {
  choose(SERVICES.Mistral);
  // Two replies for two questions: the 503 is not tried again, so the second question is the
  // endpoint's second call.
  endpoint.answer(answersJson('', 503), fallsSilent());
  await ask('一');
  chat.inputText.value = '二';
  await chat.send();
  // Only when the request has arrived does the stop hit a turn that waits for its first word.
  await expect.poll(() => endpoint.calls).toHaveLength(2);
  chat.cancel();
  await hasEnded();
  await ask('三');
  // The two skipped rows are "一" and its error. No answer stands between the three questions,
  // which is what a service that wants alternating roles would refuse.
  expect(shown().slice(2)).toEqual(['二', '三', '好的。']);
});

test.each<[string, ChatService]>([
  ['the model', SERVICES['a model of 16K']],
  ['the service', { most: 16_384 }],
])('what is too long for %s is left out, the oldest first', async (_what, service) => {
  choose(service, { maxTokens: 4096 });
  const early = '早'.repeat(8000);
  for (const question of [early, `一${early}`, '二', '三', '四', '五']) await ask(question);
  // `slice(1)` skips the system message. Both long questions are gone, and the short "二" with
  // them; what is left begins with a question.
  const told = endpoint.calls
    .at(-1)!
    .body.messages.slice(1)
    .map(({ content }) => content);
  expect(told).toEqual(['三', '好的。', '四', '好的。', '五']);
  // Too long all by itself, so leaving out older messages cannot help. It fails with advice, and
  // must not burden the question after it.
  await ask('长'.repeat(20_000));
  await ask('谢谢');
  expect(shown().slice(-4)).toEqual([
    expect.stringMatching('^长'),
    expect.stringMatching(/^\[请求失败\] 内容.*请缩短问题/),
    '谢谢',
    '好的。',
  ]);
});

const LENGTH =
  '回答达到了长度上限，没有写完。可在凭证管理中更改该凭证的“最大输出 Token”，超过模型上限的值不起作用';
/**
 * Half a sentence, then `text` as a raw last event, and the stream closes without a finish reason.
 */
const ends =
  (text: string): ChatReply =>
  (response) => {
    startStream(response);
    response.end(`${chunk({ content: '半句' })}${text}\n\n`);
  };
const stops = (reason: string) => finishes(reason, { content: '半句' });
const refuses = (status: number, message: string) => answersJson({ error: { message } }, status);

// `shown` is what follows the question. Failures arrive as an error event and get the prefix
// "[请求失败]"; notices about an answer that ended early come with the done event and have none. Text
// that had arrived stays: "半句" and the "。" beside the error make "半句。".
test.each<[what: string, reply: ChatReply, shown: unknown[]]>([
  [
    'an error beside choices',
    ends(
      'data: {"choices":[{"delta":{"content":"。"}}],"error":{"code":502,"message":"Provider disconnected"}}',
    ),
    ['半句。', '[请求失败] 服务商暂时无法应答，请稍后重试。API 请求失败 (502): Provider disconnected'],
  ],
  [
    'a used-up balance with status 200',
    answersJson({ choices: null, base_resp: { status_code: 1008, status_msg: 'insufficient balance' } }),
    ['[请求失败] 余额或额度不足，请到服务商处充值。insufficient balance'],
  ],
  [
    'an error object',
    ends('data: {"object":"error","message":"Out of memory"}'),
    ['半句', '[请求失败] Out of memory'],
  ],
  [
    'an error line',
    ends('error: {"code":500,"message":"Slot lost"}'),
    ['半句', expect.stringContaining('Slot lost')],
  ],
  ['an answer that was cut', stops('length'), ['半句', LENGTH]],
  ['thoughts that used up everything', finishes('length', { reasoning_content: '想' }), [LENGTH]],
  ['a filter', stops('content_filter'), ['半句', '内容被服务商拦截']],
  ['a filter of another name', stops('sensitive'), ['半句', '内容被服务商拦截']],
  ['a filter with its reason', stops('content_filter: PROHIBITED_CONTENT'), ['半句', '内容被服务商拦截']],
  [
    'a malformed call of a tool',
    finishes('function_call_filter: MALFORMED_FUNCTION_CALL'),
    ['服务商中断了回答，请重试'],
  ],
  ['an answer that ended in an error', stops('error'), ['半句', '服务商中断了回答，请重试']],
  ['a refused key', refuses(401, 'bad key'), [expect.stringMatching(/^\[请求失败\] API Key 无效.*bad key/)]],
  ['an empty account', refuses(402, 'Insufficient Balance'), [expect.stringMatching('^\\[请求失败\\] 余额')]],
  ['a forbidden region', refuses(403, 'no'), [expect.stringMatching('^\\[请求失败\\] 服务商拒绝了访问')]],
  ['an unknown path', refuses(404, 'page not found'), [expect.stringMatching('通常以 /v1 结尾')]],
  ['a path of pages', refuses(405, 'Method Not Allowed'), [expect.stringMatching('通常以 /v1 结尾')]],
  [
    'a web page',
    (response) => response.writeHead(200).end('<!doctype html>'),
    [expect.stringMatching('通常以 /v1 结尾')],
  ],
  [
    'an unexpected path',
    answersJson({ error: 'Unexpected endpoint or method. (POST /chat/completions)' }),
    [expect.stringMatching('通常以 /v1 结尾')],
  ],
  [
    'an unknown model',
    refuses(404, 'The model `x` does not exist.'),
    [expect.stringMatching('没有这个模型')],
  ],
  ['too many questions', refuses(429, 'Rate limit reached'), [expect.stringMatching('稍后重试')]],
])('%s is told below what had arrived', async (_what, reply, expected) => {
  choose();
  endpoint.answer(reply);
  await ask('你好');
  expect(shown()).toEqual(['你好', ...expected]);
  // The prepared reply is used up, so this one is answered normally, provided that the failed turn
  // left nothing harmful in the history.
  await ask('再来');
  expect(shown().at(-1)).toBe('好的。');
});

test('an address of requests is as good as its base', async () => {
  // The path that is appended to a base address must not appear twice, nor may the last slash
  // matter.
  choose({}, { baseUrl: `${endpoint.config.baseUrl}/chat/completions/` });
  await ask('你好');
  expect(endpoint.calls[0]!.path).toBe('/v1/chat/completions');
});

test('the log keeps neither the key nor what was said', async () => {
  choose();
  endpoint.answer(refuses(400, 'sk-test may not say 秘密'));
  await ask('秘密');
  expect(shown().at(-1)).toContain('秘密');
  const log = JSON.stringify(logger.getList());
  // Shows first that the failure was logged at all; with an empty log the next check would prove
  // nothing.
  expect(log).toContain('API 请求失败 (400)');
  expect(log).not.toMatch(/sk-test|秘密/);
});

test('a model may load for minutes, and think for longer', async () => {
  // Only these two are faked: the sockets and `setImmediate` must go on while the clock is moved
  // by hand.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const told = vi.spyOn(page, 'send');
  try {
    choose();
    endpoint.answer(async (response) => {
      // 240 s until the headers and 50 s until the first thought make 290 s, below the window's
      // own limit of 360 s. After that no pause exceeds 59 s, though the whole takes almost 15
      // minutes.
      vi.advanceTimersByTime(240_000);
      startStream(response);
      response.write(chunk({ role: 'assistant', content: '' }));
      vi.advanceTimersByTime(50_000);
      for (let minute = 1; minute <= 10; minute++) {
        response.write(chunk({ reasoning: '想' }));
        // Waits until the thought has come through to the page; otherwise the clock would run on
        // before anyone had noticed it.
        while (told.mock.calls.length < minute) await letOthersRun();
        vi.advanceTimersByTime(59_000);
      }
      response.end(chunk({ content: '想好了' }));
    });
    chat.inputText.value = '难题';
    await chat.send();
    // `hasEnded` will not do here, as `vi.waitFor` moves faked timers on with each look.
    while (chat.streaming.value) await letOthersRun();
    expect(shown()).toEqual(['难题', '想好了']);
  } finally {
    vi.useRealTimers();
  }
});

test.each<[moment: string, stopAt: (stop: () => void) => void]>([
  ['while the model loads', (stop) => endpoint.answer(stop)],
  [
    'between a refusal and the next attempt',
    (stop) => {
      // The first event for the page triggers the stop in place of being delivered. A second call
      // at the endpoint would mean that the next attempt was made regardless.
      endpoint.answer(refuses(400, 'temperature'));
      vi.spyOn(page, 'send').mockImplementationOnce(stop);
    },
  ],
  [
    'before there is a connection',
    (stop) =>
      void vi
        .spyOn(Agent.prototype as unknown as { createConnection(): void }, 'createConnection')
        .mockImplementationOnce(stop),
  ],
])('“停止” works %s', async (_moment, stopAt) => {
  choose();
  stopAt(chat.cancel);
  await ask('你好');
  expect(shown()).toEqual(['你好']);
  // None or one, depending on the moment; a second would be an attempt after the stop.
  expect(endpoint.calls.length).toBeLessThan(2);
});
