/*
 * Checks the conversation's state by itself, with the bridge to the main process replaced by
 * mocks. A test asks with `say`, plays the main process with `tell`, and compares the messages or
 * the arguments of the mocked requests. The chat is one object for all tests and registers its
 * listeners just once, so `afterEach` must bring it back to an empty conversation without a turn.
 * The clock is faked throughout, which lets minutes of silence pass at once.
 */
import { flushPromises } from '@vue/test-utils';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import type { AiChatEntry } from './entries';
import { useAiChat } from './useAiChat';

/** What the main process is asked, and the events that it sends. */
const asked = {
  aiChat: vi.fn(),
  aiChatCancel: vi.fn(),
  aiImportMessages: vi.fn(),
  aiExportMessages: vi.fn(),
};
/**
 * Plain functions, not mocks, so clearing the mocks between tests leaves them registered.
 */
const listeners: Record<string, (event: unknown) => void> = {};
const events = ['Chunk', 'ToolStart', 'ToolEnd', 'Done', 'Cancelled', 'Error'].map((name) => [
  `aiChatOn${name}`,
  (listener: () => void) => void (listeners[name] = listener),
]);
stubApi({
  ...asked,
  ...Object.fromEntries(events),
  onAskAi: (listener: () => void) => void (listeners.AskAi = listener),
});
/**
 * "r1" is the id that `aiChat` resolves to by default; another id stands for a request that is not
 * the current one.
 */
const tell = (name: string, event: object = {}, requestId = 'r1') =>
  listeners[name]!({ requestId, ...event });

/**
 * `vi.mock` is lifted above the other statements, so what its factory uses has to be hoisted as
 * well.
 */
const said = vi.hoisted(() => ({ error: vi.fn(), success: vi.fn(), warning: vi.fn() }));
vi.mock('@/lib/feedback', async (original) => ({
  ...(await original<object>()),
  toast: said,
  confirmed: async () => true,
}));

const chat = useAiChat();
const shown = () => chat.messages.value.map(({ role, content }) => `${role}: ${content}`);
const sent = () => asked.aiChat.mock.lastCall![0];
/**
 * Once the promise has settled, the id is known and events take effect directly.
 */
const say = (text: string) => {
  chat.inputText.value = text;
  return chat.send();
};

beforeEach(() => {
  vi.useFakeTimers();
  asked.aiChat.mockResolvedValue('r1');
});
// Clearing comes first: it may cancel a turn, and that call to `aiChatCancel` must be wiped before
// the next test counts. It also removes the turn's timer while the faked clock is still in place.
afterEach(async () => {
  await chat.clearMessages();
  vi.clearAllMocks();
  vi.useRealTimers();
});

test('an answer streams around the calls of tools, and events of other requests change nothing', async () => {
  await say(' 磁盘满了？ ');
  tell('Chunk', { content: '旧' }, 'r0');
  tell('Chunk', { content: '先查' });
  tell('Chunk', { content: '文档。' });
  tell('ToolStart', { name: 'get_feature_docs', args: '{"docId":"system"}' });
  tell('ToolEnd', { name: 'get_feature_docs', success: true, length: 1200 });
  // A tool without a label of its own is shown by its name, and arguments that are not valid JSON
  // give an empty detail.
  tell('ToolStart', { name: 'new_tool', args: '{"broken' });
  tell('ToolEnd', { name: 'new_tool', success: false, length: 0 });
  tell('Chunk', { content: '清理日志。' });
  expect(chat.streaming.value).toBe(true);
  // Changes nothing: a turn is under way, and the input is empty besides.
  await chat.send();
  tell('Done');
  tell('Chunk', { content: '晚到' });

  expect(chat.streaming.value).toBe(false);
  // The two chunks share one reply. Text after a tool's row begins a new one, since the last entry
  // is then no reply.
  expect(chat.messages.value).toMatchObject([
    { role: 'user', content: '磁盘满了？' },
    { content: '先查文档。', isError: false },
    { toolName: '查阅功能文档', toolDetail: 'system', toolStatus: 'done', toolResult: '1200 字符' },
    { toolName: 'new_tool', toolDetail: '', toolStatus: 'error', toolResult: '失败' },
    { content: '清理日志。' },
  ]);
  expect(asked.aiChat).toHaveBeenCalledOnce();
});

test('events and a stop that overtake the id of their request are kept until it is known', async () => {
  // Holds the request open, so that events can come before its id.
  let answer: (id: string) => void = () => {};
  asked.aiChat.mockReturnValueOnce(new Promise<string>((resolve) => (answer = resolve)));
  void say('你好');
  tell('Chunk', { content: '旧的' }, 'r0');
  tell('Chunk', { content: '早到' });
  chat.cancel();
  // Without an id there is nothing to cancel yet; the wish is noted in the turn.
  expect(asked.aiChatCancel).not.toHaveBeenCalled();
  answer('r1');
  await flushPromises();
  expect(asked.aiChatCancel).toHaveBeenCalledWith('r1');
  // The early event of "r0" was kept too, and dropped when the id turned out to be another. The
  // stop does not discard "早到", as the turn lasts until `Cancelled`.
  expect(shown()).toEqual(['user: 你好', 'assistant: 早到']);
  tell('Cancelled');
  expect(chat.streaming.value).toBe(false);
});

test('a refused request and one that fails later both end with their reason alone', async () => {
  // Electron puts the channel's name before the message of a rejected call; only the reason may be
  // shown.
  asked.aiChat.mockRejectedValueOnce(
    new Error("Error invoking remote method 'ai:chat': Error: 缺少参数 messages"),
  );
  await say('一');
  await say('二');
  tell('Chunk', { content: '半句' });
  tell('Error', { message: '连接超时' });
  expect(shown()).toEqual([
    'user: 一',
    'assistant: [请求失败] 缺少参数 messages',
    'user: 二',
    'assistant: 半句',
    'assistant: [请求失败] 连接超时',
  ]);
  await say('三');
  // Errors are not sent, but the half answer is. The empty string at the end is the reply just
  // begun.
  expect(sent().messages.map(({ content }: AiChatEntry) => content)).toEqual(['一', '二', '半句', '三', '']);
});

test('a turn is stopped six minutes after its last sign of life, in the main process too', async () => {
  await say('你好');
  tell('ToolStart', { name: 'web_search', args: '{}' });
  await vi.advanceTimersByTimeAsync(359_000);
  // Adds no text and still counts as a sign of life: the timer starts anew, so 718 s pass without
  // a stop and the limit falls 360 s after this chunk.
  tell('Chunk', { content: '' });
  await vi.advanceTimersByTimeAsync(359_000);
  // Question, empty reply and the tool's row; the error will be the fourth.
  expect(shown()).toHaveLength(3);
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked.aiChatCancel).toHaveBeenCalledWith('r1');
  expect(chat.messages.value.slice(-2)).toMatchObject([
    { toolStatus: 'error', toolResult: '已强制停止' },
    { content: '已强制停止生成', isError: true },
  ]);
  tell('Chunk', { content: '晚到' });
  expect(shown()).toHaveLength(4);
});

test('clearing while an answer is still without its id stops it as soon as it has one', async () => {
  let answer: (id: string) => void = () => {};
  asked.aiChat.mockReturnValueOnce(new Promise<string>((resolve) => (answer = resolve)));
  void say('你好');
  // The turn is gone from the state, but `send` still holds it and sees that it was cancelled.
  await chat.clearMessages();
  answer('r1');
  await flushPromises();
  tell('Chunk', { content: '晚到' });
  expect(asked.aiChatCancel).toHaveBeenCalledWith('r1');
  expect(chat.messages.value).toEqual([]);
});

test('a page’s context goes before the text, and its key with one request only', async () => {
  chat.setContext('{"port":80}', 'site-manage');
  await say('对吗？');
  expect(sent()).toMatchObject({
    messages: [{ content: '{"port":80}\n\n对吗？' }, {}],
    scenarioKey: 'site-manage',
  });
  // Needed before the next question, because `send` ignores calls during a turn.
  tell('Done');
  listeners.AskAi!('选中的文字' as never);
  expect(chat.visible.value).toBe(true);
  // The input is empty; the selected text alone is enough to send.
  await chat.send();
  expect(sent().messages.at(-2).content).toBe('选中的文字');
  expect(sent().scenarioKey).toBe('ask-ai');
  tell('Done');
  await say('谢谢');
  expect(sent().scenarioKey).toBe('');
});

// Nothing is replaced until the file has passed. The third case has 10,002 entries and a last one
// without content, and reports the format, not the number; the fourth exceeds the limit by one.
test.each([
  ['[{"role":', '文件内容不是有效的 JSON'],
  ['{}', '文件格式错误，应为数组'],
  [
    JSON.stringify([...Array(10_001).fill({ role: 'user', content: '' }), { role: 'user' }]),
    '消息格式不合法',
  ],
  [JSON.stringify(Array(10_001).fill({ role: 'user', content: '' })), '消息数量超过限制（最多 10000 条）'],
])('a file that is no conversation changes nothing: %.20s', async (text, reason) => {
  await say('你好');
  asked.aiImportMessages.mockResolvedValueOnce(text);
  await chat.handleImport();
  expect(said.error).toHaveBeenCalledWith(`导入失败: ${reason}`);
  expect(shown()).toHaveLength(2);
});

test('a conversation survives export and import; foreign roles and pictures from elsewhere are not sent', async () => {
  const entries = [
    { role: 'system', content: '你是猫' },
    { role: 'user', content: '看图', image: 'data:image/png;base64,AA==' },
    { role: 'assistant', content: '', isToolCall: true, toolName: '联网搜索', toolStatus: 'done' },
    { role: 'user', content: '再看', image: '//host/x.png' },
  ];
  asked.aiImportMessages.mockResolvedValueOnce(JSON.stringify(entries));
  await chat.handleImport();
  expect(said.success).toHaveBeenCalledWith('已导入 4 条对话记录');
  asked.aiExportMessages.mockResolvedValueOnce(true);
  await chat.handleExport();
  expect(JSON.parse(asked.aiExportMessages.mock.lastCall![0])).toEqual(entries);

  await say('好');
  // The system entry and the tool's row are left out entirely. The picture from a host is dropped,
  // but the text beside it still goes along.
  expect(sent().messages).toEqual([
    { role: 'user', content: '看图', image: 'data:image/png;base64,AA==' },
    { role: 'user', content: '再看' },
    { role: 'user', content: '好' },
    { role: 'assistant', content: '' },
  ]);
});

test('only the newest messages are drawn until earlier ones are asked for, and only 20 are sent', async () => {
  const entries = Array.from({ length: 120 }, (_, index) => ({ role: 'user', content: `${index}` }));
  entries[60]!.content = '长'.repeat(300_000);
  asked.aiImportMessages.mockResolvedValueOnce(JSON.stringify(entries));
  await chat.handleImport();
  const hidden = [chat.hiddenCount.value];
  while (chat.hiddenCount.value) {
    chat.showMoreMessages();
    hidden.push(chat.hiddenCount.value);
  }
  // Of 120 messages the last 50 are drawn, which hides 70. The next step halts at 61, just before
  // the huge message 60; that one comes with only two more, then 50 follow, then the last 8.
  expect(hidden).toEqual([70, 61, 58, 8, 0]);
  await say('好');
  // With question and reply there are 122 messages, and 122 − 50 = 72: asking folds the earlier
  // ones away again.
  expect(chat.displayMessages.value.at(0)!.content).toBe('72');
  expect(sent().messages).toHaveLength(20);
});
