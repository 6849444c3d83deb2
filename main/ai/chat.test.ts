/*
 * Tests AI chat from a page's request to the events that the page gets back, against a local
 * endpoint whose replies the tests script. Electron is stubbed, while database, credential store
 * and request handlers run as they are. `ask` starts a turn and collects what the page is told;
 * `outcome` reduces that to the text and the ending. The tests share one endpoint and one
 * database, so they add credentials of their own, and the recorded calls are emptied before each
 * test.
 */
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { setImmediate as letOthersRun } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { AiChatMessage } from '@bridge/ai';
import {
  answersJson,
  breaksOff,
  callsTools,
  chunk,
  failsInStream,
  fallsSilent,
  says,
  saysInFragments,
  startChatEndpoint,
  startStream,
  type ChatReply,
} from '../../test/peers/chat-endpoint';
import { listeningPage, requestFrom, send } from '../../test/request';
import { database } from '../core/database';
import { logger } from '../core/logger';
import { create } from '../credential/store';
import { registerAiIpc } from './requests';

// Vitest hoists this above the imports, so that modules importing electron get the stub.
vi.mock('electron', () => import('../../test/electron-stub'));

let endpoint: Awaited<ReturnType<typeof startChatEndpoint>>;

/**
 * Gives the id of a new credential. The defaults make it fit for chat; another type or `enabled:
 * 0` makes one that a turn must refuse.
 */
function addCredential(config: object, { type = 'ai-openai', enabled = 1 as 0 | 1 } = {}): number {
  return create({ name: '模型', type, config: JSON.stringify(config), enabled }).id;
}

const question: AiChatMessage[] = [{ role: 'user', content: '你好' }];
const IMAGE = 'data:image/png;base64,AAAA';

beforeAll(async () => {
  logger.init();
  await database.init();
  registerAiIpc();
  endpoint = await startChatEndpoint();
});
// Emptied in place, so that the array stays the one the endpoint holds; `void` drops the removed
// calls that splice returns.
beforeEach(() => void endpoint.calls.splice(0));
afterAll(async () => {
  await endpoint.stop();
  database.close();
});

const ENDS = ['ai:chat:done', 'ai:chat:error', 'ai:chat:cancelled'];

/** Starts a turn as a page does and gives what the page was told, to the end. */
async function ask(messages = question, credentialId = addCredential(endpoint.config), scenarioKey = '') {
  const { page, told } = listeningPage();
  const requestId = await requestFrom(page, 'aiChat', { credentialId, messages, scenarioKey });
  // Holds startChat to its promise that the id reaches the page before any event.
  expect(told).toEqual([]);
  const ended = () => told.filter(([channel]) => ENDS.includes(channel));
  return {
    requestId,
    told,
    /** Every event but signs of life, without the id, which all must carry; exactly one ends the turn, the last. */
    async events() {
      // Two endings fail this as surely as none, once the 20 seconds are over.
      await vi.waitFor(() => expect(ended()).toHaveLength(1), { timeout: 20_000, interval: 5 });
      return told.flatMap(([channel, payload]) => {
        const { requestId: id, ...rest } = payload as { requestId: string; content?: string };
        expect(id).toBe(requestId);
        // 'ai:chat:chunk' becomes 'chunk', and a chunk with empty text disappears; events that
        // have no content at all are kept.
        return rest.content === '' ? [] : [[channel.slice('ai:chat:'.length), rest] as const];
      });
    },
  };
}

/** What the operator sees of a turn: the text and how it ended. */
async function outcome(messages?: AiChatMessage[], credentialId?: number) {
  // For the pieces '你好' and '，我是 Vessa' the result is ['你好，我是 Vessa', 'done', { usage: null }]:
  // the chunks joined, then kind and payload of the last event.
  const events = await (await ask(messages, credentialId)).events();
  const text = events.flatMap(([kind, rest]) =>
    kind === 'chunk' ? [(rest as { content: string }).content] : [],
  );
  return [text.join(''), ...events.at(-1)!];
}

const done = ['done', { usage: null }];
/**
 * The message is unknown rather than a string, because some cases pass a matcher such as
 * expect.stringContaining.
 */
const failed = (message: unknown, isRefused = false) => ['error', { message, isRefused }];

// Each row names a reply of the endpoint and lists the joined text, the kind of ending and its
// payload. Text that arrived before a failure stays with the page, as the rows for the lost
// connection and the endless text show.
test.each<[what: string, reply: ChatReply, outcome: unknown[]]>([
  ['a stream', says('你好', '，我是 Vessa'), ['你好，我是 Vessa', ...done]],
  ['a stream cut inside characters', saysInFragments('缓存命中率：九成🙂'), ['缓存命中率：九成🙂', ...done]],
  [
    'a stream with counted tokens, comments and events that are no JSON',
    (response) => {
      startStream(response);
      // A comment, an event name, broken JSON and a bare null: none of them may end the turn or
      // add text.
      response.write(': waiting\n\nevent: message\ndata: {oops\n\ndata: null\n\n');
      // The empty `error` object must not count as a failure. The 3 tokens counted here are
      // expected in the ending, although an event with 9 follows.
      response.write(chunk({ content: '好' }, { usage: { total_tokens: 3 }, error: {} }));
      response.end('data: {"choices":[],"usage":{"total_tokens":9}}\n\n');
    },
    ['好', 'done', { usage: { total_tokens: 3 } }],
  ],
  [
    'plain JSON',
    answersJson({ choices: [{ message: { content: '整段回答' } }], usage: { total_tokens: 5 } }),
    ['整段回答', 'done', { usage: { total_tokens: 5 } }],
  ],
  ['a failure in a stream', failsInStream('模型已下线'), ['', ...failed('模型已下线')]],
  ['a failure as JSON', answersJson({ error: { message: '额度用尽' } }), ['', ...failed('额度用尽')]],
  [
    'JSON that is no answer',
    answersJson({ code: 500, msg: '404 NOT_FOUND' }),
    ['', ...failed('API 返回了无法识别的内容: {"code":500,"msg":"404 NOT_FOUND"}')],
  ],
  [
    'a web page',
    (response) => response.writeHead(200, { 'content-type': 'text/html' }).end('<!DOCTYPE html>'),
    ['', ...failed('API 端点返回的是网页。它的地址通常以 /v1 结尾，请在凭证管理中检查')],
  ],
  [
    'a refusal',
    answersJson({ error: { message: 'bad' } }, 400),
    ['', ...failed('API 请求失败 (400): {"error":{"message":"bad"}}', true)],
  ],
  [
    'a web page with another status',
    (response) => response.writeHead(502).end('<html>temperature</html>'),
    ['', ...failed('服务商暂时无法应答，请稍后重试。API 请求失败 (502): Bad Gateway')],
  ],
  [
    'a page of any length',
    answersJson('长'.repeat(50_000), 500),
    ['', ...failed(expect.stringMatching(/^.*API 请求失败 \(500\): "长{9000,10000}$/))],
  ],
  ['a text as long as models write', says('长'.repeat(200_000)), ['长'.repeat(200_000), ...done]],
  [
    'a text without end',
    says('长'.repeat(200_000), '长'.repeat(200_000)),
    ['长'.repeat(200_000), ...failed('回答过长，超过 300000 字')],
  ],
  ['a lost connection', breaksOff('半句'), ['半句', ...failed(expect.stringContaining('连接中断'))]],
])('%s ends the turn in one clear way', async (_what, reply, expected) => {
  endpoint.answer(reply);
  expect(await outcome()).toEqual(expected);
});

test('the endpoint is asked as the credential says', async () => {
  const { baseUrl, ...rest } = endpoint.config;
  // Values at the edge: the surplus slashes must vanish from the path, temperature 0 must go out
  // as 0, and maxTokens 0 must give way to the 4096 expected below.
  const credential = addCredential({ ...rest, baseUrl: `${baseUrl}//`, temperature: 0, maxTokens: 0 });
  // Both empty assistant messages are to be left out. The two user messages around the first then
  // meet and are joined into one, with the text and both pictures; without the last, '谢谢' becomes
  // the final message.
  const conversation: AiChatMessage[] = [
    { role: 'user', content: '看图', image: IMAGE },
    { role: 'assistant', content: '' },
    { role: 'user', content: '', image: IMAGE },
    { role: 'assistant', content: '一只猫' },
    { role: 'user', content: '谢谢' },
    { role: 'assistant', content: '' },
  ];
  await (await ask(conversation, credential, 'redis-manage')).events();
  const [{ path, authorization, body }] = endpoint.calls as [(typeof endpoint.calls)[number]];
  expect([path, authorization]).toEqual(['/v1/chat/completions', 'Bearer sk-test']);
  // The rest holds every other field of the request, so a setting sent in addition fails the
  // comparison.
  const { messages, tools, ...settings } = body;
  expect(settings).toEqual({ model: 'test-model', stream: true, max_tokens: 4096, temperature: 0 });
  // The web search tool is not among them, as a turn without a search context does not offer it.
  expect((tools as { function: { name: string } }[]).map((tool) => tool.function.name)).toEqual([
    'get_feature_docs',
    'get_skill',
    'get_page_nav',
  ]);
  const picture = { type: 'image_url', image_url: { url: IMAGE } };
  expect(messages).toEqual([
    { role: 'system', content: expect.stringMatching(/^你是 Vessa[^]*你协助用户管理 Redis/) },
    { role: 'user', content: [{ type: 'text', text: '看图' }, picture, picture] },
    { role: 'assistant', content: '一只猫' },
    { role: 'user', content: '谢谢' },
  ]);
});

// Takes three requests: a stream with two tool calls, plain JSON with both text and a call to an
// unknown tool, and the final text. A failed tool does not end the turn, since its error goes to
// the model as the result.
test('the model looks things up until it can answer', async () => {
  endpoint.answer(
    callsTools(['get_feature_docs', { docId: 'Database' }], ['get_skill', {}]),
    answersJson({
      choices: [
        {
          message: {
            content: '再查一下',
            tool_calls: [{ id: 'x', function: { name: 'reboot', arguments: '' } }],
          },
        },
      ],
    }),
    says('查好了'),
  );
  const events = await (await ask()).events();
  const length = expect.any(Number);
  expect(events).toEqual([
    ['tool_start', { name: 'get_feature_docs', args: '{"docId":"Database"}' }],
    ['tool_end', { name: 'get_feature_docs', success: false, length }],
    ['tool_start', { name: 'get_skill', args: '{}' }],
    ['tool_end', { name: 'get_skill', success: true, length }],
    ['chunk', { content: '再查一下' }],
    ['tool_start', { name: 'reboot', args: '' }],
    ['tool_end', { name: 'reboot', success: false, length: '工具 "reboot" 不存在'.length }],
    ['chunk', { content: '查好了' }],
    done,
  ]);
  // The third request repeats all that was looked up; slice(2) skips the system prompt and the
  // question. Each assistant message is followed by one result per call, tied to it by id. The
  // empty arguments of 'reboot' were shown to the page as they came, but go back as '{}'.
  expect(endpoint.calls[2]!.body.messages.slice(2)).toEqual([
    {
      role: 'assistant',
      content: null,
      tool_calls: [
        {
          id: 'call-0',
          type: 'function',
          function: { name: 'get_feature_docs', arguments: '{"docId":"Database"}' },
        },
        { id: 'call-1', type: 'function', function: { name: 'get_skill', arguments: '{}' } },
      ],
    },
    {
      role: 'tool',
      tool_call_id: 'call-0',
      content: expect.stringMatching(/^错误：文档 "Database" 不存在。/),
    },
    { role: 'tool', tool_call_id: 'call-1', content: expect.stringMatching(/^【技巧目录】/) },
    {
      role: 'assistant',
      content: '再查一下',
      tool_calls: [{ id: 'x', type: 'function', function: { name: 'reboot', arguments: '{}' } }],
    },
    { role: 'tool', tool_call_id: 'x', content: '工具 "reboot" 不存在' },
  ]);
});

test('a model that only ever asks for tools is stopped after ten requests', async () => {
  // The ten replies use up the rounds that chat allows. The tenth tool still runs, but its result
  // is not sent to the model; a notice takes the place of the answer.
  endpoint.answer(...Array<ChatReply>(10).fill(callsTools(['get_page_nav', {}])));
  const events = await (await ask()).events();
  expect(endpoint.calls).toHaveLength(10);
  expect(events.filter(([kind]) => kind === 'tool_end')).toHaveLength(10);
  expect(events.slice(-2)).toEqual([
    ['chunk', { content: '\n\n*（已达工具调用轮次上限，本轮回答已结束）*' }],
    done,
  ]);
});

test('calls beyond the fiftieth are answered without being run', async () => {
  // 60 calls in the first round and one in the second: 50 run, and the other 11 get the fixed text
  // as their result, which makes 61 results in the third request. The count thus spans the rounds
  // of a turn.
  const calls = Array<Parameters<typeof callsTools>[0]>(60).fill(['get_skill', {}]);
  endpoint.answer(callsTools(...calls), callsTools(['get_page_nav', {}]), says('好'));
  const events = await (await ask()).events();
  expect(events.filter(([kind]) => kind === 'tool_start')).toHaveLength(50);
  expect(events.slice(-2)).toEqual([['chunk', { content: '好' }], done]);
  const results = endpoint.calls[2]!.body.messages.filter(({ role }) => role === 'tool');
  expect(results).toHaveLength(61);
  // Index 49 is the fiftieth call, the last to run; from index 50 on nothing was run.
  expect(results[49]!.content).toMatch(/^【技巧目录】/);
  for (const { content } of results.slice(50))
    expect(content).toBe('本轮回答最多调用 50 次工具，此次调用未执行，请根据已有结果回答。');
});

test('a line of any length costs no more than its bytes, and an endless answer is given up', async () => {
  // Streams so many MiB as one line without a break, then a proper chunk after the newline.
  const sends =
    (megabytes: number): ChatReply =>
    (response) => {
      startStream(response);
      const pieces = Array(megabytes).fill('x'.repeat(2 ** 20));
      // When the turn gives up on the 100 MB, the connection closes under the pipeline; the catch
      // takes the resulting error.
      return pipeline([...pieces, `\n${chunk({ content: '好' })}`], response).catch(() => {});
    };
  endpoint.answer(sends(30), sends(100));
  // A busy machine takes long, but no more of its processor.
  const before = process.cpuUsage();
  // 30 MB stay below the limit of 64 MB, so the long line is skipped and the chunk after it is
  // read.
  expect(await outcome()).toEqual(['好', ...done]);
  // The usage is in microseconds, so this allows five seconds of processor time. Searching the
  // whole line again with each new piece would make the work grow with the square of its length.
  expect(process.cpuUsage(before).user / 1e6).toBeLessThan(5);

  expect(await outcome()).toEqual(['', ...failed('应答过大，超过 64 MB')]);
  // Giving up must end the request at the endpoint too, not only tell the page.
  expect(await endpoint.calls[1]!.stopped).toBe(true);
});

test('a limit that the endpoint refuses is left out until the operator has changed it', async () => {
  const refusal = answersJson({ error: { message: 'Invalid max_tokens value' } }, 400);
  endpoint.answer(refusal, refusal);
  // Three turns make five requests. The first turn sends 131072 twice, is refused both times, and
  // then asks without a limit. The second has the same value in a new credential and leaves it out
  // from the start; the third sends the changed 4096.
  for (const maxTokens of [131072, 131072, 4096])
    await outcome(question, addCredential({ ...endpoint.config, model: 'limited', maxTokens }));
  // The limit can travel under either of two field names, so both are read.
  const limits = endpoint.calls.map(({ body }) => body.max_tokens ?? body.max_completion_tokens);
  expect(limits).toEqual([131072, 131072, undefined, undefined, 4096]);
});

test('cancelling ends the request to the endpoint, and only its own', async () => {
  endpoint.answer(fallsSilent('正在'), fallsSilent('另一个'));
  const first = await ask();
  // Both turns must be in the middle of their answers before one is cancelled, otherwise the test
  // would not show that the other goes on.
  await expect.poll(() => first.told).toHaveLength(1);
  const second = await ask();
  await expect.poll(() => second.told).toHaveLength(1);

  // An id that belongs to no turn must disturb neither of them.
  send('aiChatCancel', 'nobody');
  send('aiChatCancel', first.requestId);
  expect(await first.events()).toEqual([
    ['chunk', { content: '正在' }],
    ['cancelled', {}],
  ]);
  expect(await endpoint.calls[0]!.stopped).toBe(true);
  expect(second.told).toHaveLength(1);
  // Ends the second turn as well, whose endpoint would otherwise stay silent with the request
  // open.
  send('aiChatCancel', second.requestId);
  await second.events();
});

// A null reply means that the turn connects to a server that never speaks; the other rows use the
// scripted endpoint. The limit is in milliseconds and differs by phase: connecting, waiting for
// the answer, and a pause within it.
test.each<[silence: string, reply: ChatReply | null, limit: number, message: string]>([
  ['while connecting', null, 15_000, '连接超时（15秒），请检查网络或 API 端点配置'],
  ['before the answer', fallsSilent(''), 300_000, '模型在5分钟内没有开始回答，请稍后重试或更换模型'],
  ['within the answer', fallsSilent('我'), 60_000, '响应中断（60秒无数据），请重试'],
])('silence %s fails the turn', async (_silence, reply, limit, message) => {
  // A plain TCP server behind an https address: it accepts the connection, but the TLS handshake
  // gets no reply, so connecting never completes.
  const silent = createServer().listen(0, '127.0.0.1');
  await once(silent, 'listening');
  // Listens before the turn starts, so that the event cannot be missed.
  const connected = once(silent, 'connection');
  const { port } = silent.address() as AddressInfo;
  const config = reply ? endpoint.config : { ...endpoint.config, baseUrl: `https://127.0.0.1:${port}` };
  // setImmediate stays real, because startChat schedules the turn with it and letOthersRun waits
  // by it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    if (reply) endpoint.answer(reply);
    const turn = await ask(question, addCredential(config));
    // The clock may move only when the turn has reached the phase under test: a TCP connection, a
    // recorded request or, for the 60 seconds, a first event told to the page. Moved earlier, it
    // would not measure the intended timeout.
    if (!reply) await connected;
    else while (!endpoint.calls.length || (limit === 60_000 && !turn.told.length)) await letOthersRun();
    // For the limit of 15,000 the turn must still be open at 14,999 and fail with the next
    // millisecond.
    vi.advanceTimersByTime(limit - 1);
    await letOthersRun();
    expect(turn.told.filter(([channel]) => ENDS.includes(channel))).toEqual([]);
    vi.advanceTimersByTime(1);
    // Real timers must be back before events() polls, since vi.waitFor moves a faked clock forward
    // by itself.
    vi.useRealTimers();
    expect((await turn.events()).at(-1)).toEqual(failed(message));
  } finally {
    vi.useRealTimers();
    silent.close();
  }
});

// Credentials are examined within the turn, after the id is given, so their faults arrive as error
// events and not as a rejected request.
test('a credential that cannot be used is told after the id', async () => {
  const { config } = endpoint;
  // The key 'ｓk-1' begins with a full-width letter, which an HTTP header cannot carry.
  // 'localhost:11434/v1' is listed besides the plain host because a URL parser takes its
  // 'localhost:' for a scheme.
  const cases: [credentialId: number, message: string][] = [
    [99, '凭证不存在'],
    [addCredential(config, { type: 'ssh' }), '该凭证类型不支持 AI 对话'],
    [addCredential(config, { enabled: 0 }), '该凭证已被禁用'],
    [addCredential({ ...config, baseUrl: '//' }), '凭证配置缺少 API 端点(baseUrl)'],
    [addCredential({ ...config, apiKey: '' }), '凭证配置缺少 API Key'],
    [addCredential({ ...config, model: '' }), '凭证配置缺少模型名称(model)'],
    [addCredential({ ...config, apiKey: 'ｓk-1' }), 'API Key 含有中文等无效字符，请在凭证管理中重新填写'],
    ...['api.example/v1', 'localhost:11434/v1'].map((baseUrl): [number, string] => [
      addCredential({ ...config, baseUrl }),
      `地址格式不正确，应以 http:// 或 https:// 开头: ${baseUrl}/chat/completions`,
    ]),
  ];
  for (const [id, message] of cases) expect(await outcome(question, id)).toEqual(['', ...failed(message)]);

  // The picture is in an earlier message, not in the question: one anywhere in the conversation is
  // enough to refuse the turn.
  const blind = addCredential({ ...config, multimodal: false });
  const pictured: AiChatMessage[] = [{ role: 'user', content: '', image: IMAGE }, ...question];
  expect(await outcome(pictured, blind)).toEqual([
    '',
    ...failed('当前模型不支持图片输入，请切换支持多模态的模型'),
  ]);
  const outside: AiChatMessage[] = [{ role: 'user', content: '', image: 'https://a.example/b.png' }];
  expect(await outcome(outside)).toEqual(['', ...failed('不支持的图片格式，要求 data URL')]);
  // All of these turns must fail before anything is sent.
  expect(endpoint.calls).toEqual([]);
});

// checkChat throws before there is an id, so the request itself rejects and the page is told
// nothing.
test('a request that cannot be answered is refused at once', async () => {
  const { page, told } = listeningPage();
  const [message] = question;
  // The sizes are one past their limits: 21 messages, and 10,485,761 characters in one message.
  const cases: [request: unknown, refusal: string][] = [
    [undefined, '参数 credentialId 无效'],
    [{ credentialId: 1.5, messages: question }, '参数 credentialId 无效'],
    [{ credentialId: 1, messages: [] }, '缺少参数 messages'],
    [{ credentialId: 1, messages: Array(21).fill(message) }, '对话消息数量超过限制（最多 20 条）'],
    [{ credentialId: 1, messages: [null] }, '消息格式不合法'],
    [{ credentialId: 1, messages: [{ role: 'system', content: '' }] }, '消息角色不合法'],
    [{ credentialId: 1, messages: [{ role: 'user' }] }, '消息内容必须为字符串'],
    [{ credentialId: 1, messages: [{ ...message, image: null }] }, '消息图片格式不合法'],
    [{ credentialId: 1, messages: [{ role: 'user', content: 'x'.repeat(10_485_761) }] }, '单条消息内容过大'],
  ];
  for (const [request, refusal] of cases)
    await expect(requestFrom(page, 'aiChat', request)).rejects.toThrow(refusal);
  expect(told).toEqual([]);
});
