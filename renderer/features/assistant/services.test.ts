import type { WebContents } from 'electron';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { ai } from '@bridge/ai';
import type { Api } from '@bridge/api';
import { answersJson, startChatEndpoint, type ChatReply } from '@test/peers/chat-endpoint';
import { requestFrom, send } from '@test/request';
import { stubApi } from '@test/stub-api';
import { registerAiIpc } from '../../../main/ai/requests';
import { database } from '../../../main/core/database';
import { logger } from '../../../main/core/logger';
import { create } from '../../../main/credential/store';
import { useAiChat } from './useAiChat';

// The window's own conversation, the main process's own engine, and endpoints as people meet them.

vi.mock('electron', () => import('@test/electron-stub'));
vi.mock('@/lib/feedback', async (original) => ({
  ...(await original<object>()),
  confirmed: async () => true,
}));

const listeners = new Map<string, (event: unknown) => void>();
const page = {
  isDestroyed: () => false,
  send: (channel: string, event: unknown) => listeners.get(channel)!(event),
} as unknown as WebContents;
const events = Object.entries(ai).flatMap(([name, { kind, channel }]) =>
  kind === 'event' ? [[name, (listener: () => void) => void listeners.set(channel, listener)]] : [],
);
stubApi({
  ...(Object.fromEntries(events) as Partial<Api>),
  aiChat: (request) => requestFrom(page, 'aiChat', structuredClone(request)),
  aiChatCancel: (requestId) => send('aiChatCancel', requestId),
  onAskAi: () => () => {},
});
const chat = useAiChat();

const endpoint = await startChatEndpoint();
beforeAll(async () => {
  logger.init();
  await database.init();
  registerAiIpc();
});
afterEach(async () => {
  await chat.clearMessages();
  endpoint.calls.length = 0;
});
afterAll(async () => {
  await endpoint.stop();
  database.close();
});

function choose(config: object = {}): void {
  const stored = JSON.stringify({ ...endpoint.config, ...config });
  chat.credentialId.value = create({ name: '', type: 'ai-openai', config: stored, enabled: 1 }).id;
}

const hasEnded = () =>
  vi.waitFor(() => expect(chat.streaming.value).toBe(false), { timeout: 20_000, interval: 5 });

async function ask(question: string): Promise<void> {
  chat.inputText.value = question;
  await chat.send();
  await hasEnded();
}

const shown = () =>
  chat.messages.value.flatMap(({ content, toolName, toolStatus }) =>
    toolName ? [`${toolName}: ${toolStatus}`] : content ? [content] : [],
  );

const refuses = (status: number, message: string) => answersJson({ error: { message } }, status);

test.each<[what: string, reply: ChatReply, shown: unknown[]]>([
  ['a refused key', refuses(401, 'bad key'), [expect.stringMatching(/^\[请求失败\] API Key 无效.*bad key/)]],
  ['an empty account', refuses(402, 'Insufficient Balance'), [expect.stringMatching('^\\[请求失败\\] 余额')]],
  ['a forbidden region', refuses(403, 'no'), [expect.stringMatching('^\\[请求失败\\] 服务商拒绝了访问')]],
  ['an unknown path', refuses(404, 'page not found'), [expect.stringMatching('通常以 /v1 结尾')]],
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
])('%s is told with what the operator can do', async (_what, reply, expected) => {
  choose();
  endpoint.answer(reply);
  await ask('你好');
  expect(shown()).toEqual(['你好', ...expected]);
  await ask('再来');
  expect(shown().at(-1)).toBe('好的。');
});

test('an address of requests is as good as its base', async () => {
  choose({ baseUrl: `${endpoint.config.baseUrl}/chat/completions/` });
  await ask('你好');
  expect(endpoint.calls[0]!.path).toBe('/v1/chat/completions');
});

test('the log keeps neither the key nor what was said', async () => {
  choose();
  endpoint.answer(refuses(400, 'sk-test may not say 秘密'));
  await ask('秘密');
  expect(shown().at(-1)).toContain('秘密');
  const log = JSON.stringify(logger.getList());
  expect(log).toContain('API 请求失败 (400)');
  expect(log).not.toMatch(/sk-test|秘密/);
});
