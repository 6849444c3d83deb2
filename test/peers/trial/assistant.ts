/*
 * Runs a chat model that follows keywords, and a web search for it to call. Importing the module
 * starts both servers, `setUp` registers them in the console through its page, and `stop` ends
 * them. A question usually takes two calls: `replyTo` first asks for a tool, then quotes from the
 * result that comes back as the last message.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { featureDocsDirectory } from '../../../main/ai/manual/directory';
import {
  callsTools,
  chunk,
  startChatEndpoint,
  startStream,
  type ChatCall,
  type ChatReply,
} from '../chat-endpoint';
import { startSearchServices } from '../search-services';

const INTRODUCTION = `我是试用的模拟模型，不会思考，只会照着关键词做事：

- 问面板的功能，例如“Redis 怎么用”，我会查阅手册并摘录一段。
- 说“搜索 Kivoran”，我会调用模拟的联网搜索。

要和真正的模型对话，请在[凭证管理](/cloud/credential)添加“AI 大模型”凭证。`;

const EXCERPT_LENGTH = 600;

/** Slow enough to watch, and to stop. */
const types =
  (text: string): ChatReply =>
  async (response) => {
    startStream(response);
    // Pieces of up to eight characters. The `u` flag keeps surrogate pairs whole, and `s` lets
    // line breaks through.
    for (const content of text.match(/.{1,8}/gsu) ?? []) {
      // The client has hung up, for example because the answer was stopped.
      if (response.destroyed) return;
      response.write(chunk({ content }));
      await pause(25);
    }
    response.end('data: [DONE]\n\n');
  };

/** Whole lines, from the first heading that names the keyword. */
function excerpt(text: string, keyword = ''): string {
  const lines = text.split('\n');
  // An empty keyword is part of every line, so it picks the first heading. Without a match the
  // index is -1 and the excerpt starts at the top.
  const heading = lines.findIndex((line) => line.startsWith('#') && line.includes(keyword));
  const rest = lines.slice(Math.max(0, heading)).join('\n');
  // Cuts at the first line end from character 600 on: a line that spans 590 to 640 is kept whole
  // and the excerpt ends at 640. The added line break makes sure that an end is found in shorter
  // text.
  return rest.slice(0, `${rest}\n`.indexOf('\n', Math.min(rest.length, EXCERPT_LENGTH)));
}

function replyTo({ messages }: ChatCall['body']): ChatReply {
  const { content } = messages.findLast(({ role }) => role === 'user')!;
  if (typeof content !== 'string') return types(`图片已收到，可惜我看不懂。\n\n${INTRODUCTION}`);

  // The longest keyword found wins, as the most specific one, and case doesn't matter.
  const [mention] = featureDocsDirectory
    .flatMap(({ id, keywords }) => keywords.map((keyword) => ({ docId: id, keyword })))
    .filter(({ keyword }) => content.toLowerCase().includes(keyword.toLowerCase()))
    .sort((one, other) => other.keyword.length - one.keyword.length);
  const last = messages.at(-1)!;
  // Must come before the keyword checks: the user's message is still the same after a tool call,
  // and would set off the same call again.
  if (last.role === 'tool')
    return types(`我查到的是：\n\n${excerpt(String(last.content), mention?.keyword)}`);
  // Drops the two characters of the command and leaves the rest as the query.
  if (content.startsWith('搜索')) return callsTools(['web_search', { query: content.slice(2) }]);
  return mention ? callsTools(['get_feature_docs', { docId: mention.docId }]) : types(INTRODUCTION);
}

const [endpoint, search] = await Promise.all([startChatEndpoint(replyTo), startSearchServices()]);

/** A model that quotes the manual, and the web search that it can call. */
export const trialAssistant = {
  settings: {},
  caCert: search.caCert,
  // The function runs in the page and can't see this module's variables, so the settings go in as
  // its argument. The search credential has to exist before the configuration can name its ID.
  setUp: (page: Page) =>
    page.evaluate(
      async ({ model, service }) => {
        await api.credentialCreate({ name: '模拟模型', type: 'ai-openai', config: model });
        const { id } = await api.credentialCreate({
          name: '模拟搜索',
          type: 'ai-web-search',
          config: service,
        });
        await api.webSearchSetConfig({ enabled: true, credentialId: id });
      },
      { model: endpoint.config, service: { provider: 'aliyun', baseUrl: search.origin, apiKey: 'trial' } },
    ),
  stop: () => Promise.all([endpoint.stop(), search.stop()]),
};
