/*
 * Tests web search from the page's request to the text that the model receives, with a local chat
 * endpoint and local search services in place of the real ones. `search` plays one chat turn in
 * which the model calls the tool, and returns what the tool told it. Database, setting, last
 * status and log are shared by all tests and carry over from one to the next, so the order of the
 * tests matters: the first expects that nothing has been saved or searched yet.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { globalAgent } from 'node:https';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { callsTools, says, startChatEndpoint } from '../../../test/peers/chat-endpoint';
import { startSearchServices } from '../../../test/peers/search-services';
import { listeningPage, request, requestFrom, send } from '../../../test/request';
import { database } from '../../core/database';
import { dataPath } from '../../core/files';
import { logger } from '../../core/logger';
import { settings } from '../../core/settings';
import { create, update } from '../../credential/store';
import { registerAiIpc, registerWebSearchIpc } from '../requests';

vi.mock('electron', () => import('../../../test/electron-stub'));

let endpoint: Awaited<ReturnType<typeof startChatEndpoint>>;
let services: Awaited<ReturnType<typeof startSearchServices>>;
let model: number;

// The database must be open before a credential is added, and both servers must run before their
// addresses are known.
beforeAll(async () => {
  logger.init();
  await database.init();
  registerAiIpc();
  registerWebSearchIpc();
  endpoint = await startChatEndpoint();
  services = await startSearchServices();
  // Searches go over https, so the certificate authority of the local services has to be accepted.
  globalAgent.options.ca = services.caCert;
  // The slash at the end must be stripped, or the path would start with two. The next setting has
  // a path of its own, which must be kept in front of the service's path.
  settings.tencentSearchUrl = `${services.origin}/`;
  settings.zhipuSearchUrl = `${services.origin}/api`;
  model = addCredential('ai-openai', endpoint.config);
});
afterAll(async () => {
  await endpoint.stop();
  await services.stop();
  database.close();
});

const addCredential = (type: string, config: object) =>
  create({ name: type, type, config: JSON.stringify(config), enabled: 1 }).id;

/**
 * Saves the setting, which holds from the next turn on; await it before starting a search.
 */
const searchWith = (credentialId: number) => request('webSearchSetConfig', { enabled: true, credentialId });

/** Has the model search for something and gives what it was told. */
async function search(query: unknown): Promise<string> {
  // Emptied so that index 0 is the request that offers the tools and index 1 the one that brings
  // back the tool's result.
  endpoint.calls.length = 0;
  // Two answers for two rounds: first the tool call, then a closing text that ends the turn.
  endpoint.answer(callsTools(['web_search', { query }]), says('好'));
  const { page, told } = listeningPage();
  await requestFrom(page, 'aiChat', { credentialId: model, messages: [{ role: 'user', content: '查' }] });
  // Waits longer than the fifteen seconds after which a search gives up.
  await vi.waitFor(() => expect(told.at(-1)?.[0]).toBe('ai:chat:done'), { timeout: 20_000, interval: 5 });
  return endpoint.calls[1]!.body.messages.at(-1)!.content as string;
}

/**
 * Looks at the first request of the latest `search`.
 */
const toolsOffered = () =>
  (endpoint.calls[0]!.body.tools as { function: { name: string } }[]).map((tool) => tool.function.name);

/**
 * Titles and contents stand side by side in one flat list, so a test can look for either.
 */
const errors = () =>
  logger.getList().flatMap(({ type, title, content }) => (type === 'error' ? [title, content] : []));

test('without a setting that leads to a service, the model cannot search', async () => {
  expect(await request('webSearchGetConfig')).toEqual({ enabled: false, credentialId: 0 });
  expect(await request('webSearchGetStatus')).toBeNull();
  // The scripted model calls the tool although it was not offered, and gets a failure text instead
  // of breaking the turn.
  expect(await search('天气')).toBe('[搜索失败] 联网搜索未配置');
  expect(toolsOffered()).not.toContain('web_search');

  const key = addCredential('ai-web-search', { provider: 'zhipu', apiKey: 'k' });
  // `addCredential` creates enabled credentials only, so this one is switched off afterwards.
  update(key, { enabled: 0 });
  // A disabled credential and an id without one turn the search off silently; the check after the
  // loop proves that nothing was logged.
  for (const silent of [key, 99]) {
    await searchWith(silent);
    await search('天气');
    expect(toolsOffered()).not.toContain('web_search');
  }
  expect(errors()).toEqual([]);

  // A credential of the wrong type, here the chat model's own, is a mistake in the setting and
  // does reach the log.
  await searchWith(model);
  await search('天气');
  expect(toolsOffered()).not.toContain('web_search');
  expect(errors()).toEqual(['AI 对话', '联网搜索初始化失败: 凭证类型不是联网搜索']);
});

test('each service is asked in its own way', async () => {
  // The three services must lead to the same text apart from the source, which the mapping for
  // aliyun does not fill.
  const found = (source: string) =>
    `【联网搜索结果】查询词：发布\n\n1. Kivoran 3.8 发布\n   链接：https://news.example/kivoran\n   摘要：新版本支持助手联网搜索。${source}`;
  // The address for aliyun is written with `HTTPS` in capitals and two slashes at the end, so the
  // row also proves that both are normalised.
  const paths: [config: object, path: string, query: object, source: string][] = [
    [{ provider: 'tencent' }, '/SearchPro', { Query: '发布' }, '\n   来源：示例新闻'],
    [
      { provider: 'zhipu' },
      '/api/paas/v4/web_search',
      { search_query: '发布', search_engine: 'search_std', search_intent: false, count: 5 },
      '\n   来源：示例新闻',
    ],
    [
      { provider: 'aliyun', baseUrl: `${services.origin.replace('https', 'HTTPS')}//` },
      '/v3/openapi/workspaces/default/web-search/ops-web-search-001',
      { query: '发布', top_k: 5, query_rewrite: true, content_type: 'snippet' },
      '',
    ],
  ];
  for (const [config, path, body, source] of paths) {
    await searchWith(addCredential('ai-web-search', { apiKey: 'k', ...config }));
    // The spaces around the query must be gone from the headline as well as from the request body.
    expect(await search(' 发布 ')).toBe(found(source));
    expect(services.calls.at(-1)).toEqual({ path, authorization: 'Bearer k', body });
  }
  expect(toolsOffered()).toContain('web_search');
  // The first message tells the model about the failure marker, so that it can recognise a failed
  // search.
  expect(endpoint.calls[0]!.body.messages[0]!.content).toContain('[搜索失败]');
  expect(await request('webSearchGetStatus')).toMatchObject({ status: 'success', error: null });
});

test('what a service answers is told to the model, and a failure to the operator too', async () => {
  // Without a `baseUrl` the member vanishes in the JSON, and the address from the settings is
  // used.
  const credential = (provider: string, baseUrl?: string) =>
    addCredential('ai-web-search', { provider, baseUrl, apiKey: 'k' });
  const [tencent, zhipu, aliyun] = [
    credential('tencent'),
    credential('zhipu'),
    credential('aliyun', services.origin),
  ];
  const head = '【联网搜索结果】查询词：x\n\n';
  // In the first row the broken page drops out, the snippet of 301 characters is cut to 300 and
  // dots, and the notice becomes item 3. Each row holds the credential, the service's reply, the
  // text for the model and, for a refusal, the status.
  const cases: [credential: number, reply: unknown, told: string, status?: number][] = [
    [
      tencent,
      {
        Response: {
          Pages: ['{"passage":"一"}', '{oops', { title: 'B', content: '二'.repeat(301) }],
          Msg: '已过滤',
        },
      },
      `${head}1. (无标题)\n   摘要：一\n\n2. B\n   摘要：${'二'.repeat(300)}...\n\n3. 【服务商提示】\n   摘要：已过滤`,
    ],
    [tencent, { Response: { Msg: '敏感词' } }, '[搜索失败] 腾讯云拒绝查询：敏感词，请更换关键词后重试'],
    [
      tencent,
      { Response: { Error: { Code: 'Auth', Message: '无效' } } },
      '[搜索失败] 腾讯云返回错误：Auth 无效',
    ],
    [zhipu, { error: { code: 1113, message: '欠费' } }, '[搜索失败] 智谱返回错误：1113 欠费'],
    [zhipu, {}, `${head}未找到相关结果。`],
    [aliyun, { code: 'Denied', message: '' }, '[搜索失败] 阿里云返回错误：Denied '],
    [aliyun, '', '[搜索失败] 阿里云 搜索请求失败（HTTP 503）', 503],
    [aliyun, '<!doctype html>', '[搜索失败] 阿里云 搜索服务返回了无法识别的内容'],
    [zhipu, 'x'.repeat(400), `[搜索失败] 智谱 搜索请求失败（HTTP 429）：${'x'.repeat(300)}`, 429],
    [credential('bing', services.origin), {}, '[搜索失败] 不支持的服务商：bing'],
  ];
  for (const [id, reply, told, status] of cases) {
    services.answer(reply, status);
    await searchWith(id);
    expect(await search('x')).toBe(told);
    // The expected status follows from the text: without the marker and at most 200 characters
    // long. For the reply of 400 characters the model gets 300 of them, while the status is cut
    // shorter still.
    const failed = told.startsWith('[搜索失败]');
    expect(await request('webSearchGetStatus')).toMatchObject({
      status: failed ? 'failed' : 'success',
      error: failed ? told.replace('[搜索失败] ', '').slice(0, 200) : null,
    });
  }
  expect(await search('  ')).toBe('[搜索失败] 缺少搜索关键词');
  expect(errors()).toContain('查询失败: 智谱返回错误：1113 欠费');

  // Nothing listens on this port, so the connection itself fails and the error is worded as a
  // network error.
  await searchWith(credential('aliyun', '127.0.0.1:1'));
  expect(await search('x')).toMatch(/^\[搜索失败\] 阿里云 搜索请求网络错误：连接被拒绝/);
  // The key holds a full-width letter. That error has no code, so `doFetch` passes it on without
  // the service's name or the wording for network errors.
  await searchWith(addCredential('ai-web-search', { provider: 'tencent', apiKey: 'ｋ' }));
  expect(await search('x')).toBe('[搜索失败] API Key 含有中文等无效字符，请在凭证管理中重新填写');
});

test('a search gives up after fifteen seconds', async () => {
  await searchWith(addCredential('ai-web-search', { provider: 'tencent', apiKey: 'k' }));
  services.fallSilent();
  services.calls.length = 0;
  // Must come before the search, whose timer would otherwise be a real one. `setImmediate` stays
  // real, so the loop below can let the request travel.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Not awaited yet: the silent service would hold it until the clock is moved.
  const told = search('x');
  // Once the request has arrived, the time limit is certain to be set, since `doFetch` starts it
  // before sending.
  while (!services.calls.length) await new Promise(setImmediate);
  vi.advanceTimersByTime(15_000);
  vi.useRealTimers();
  expect(await told).toBe('[搜索失败] 腾讯云 搜索请求超时（15秒无响应）');
});

test('“停止” ends the search under way and all that were to follow', async () => {
  await searchWith(addCredential('ai-web-search', { provider: 'tencent', apiKey: 'k' }));
  // Taken before the stopped turn, to show at the end that it changed neither the status nor the
  // log.
  const before = [await request('webSearchGetStatus'), errors()];
  services.fallSilent();
  services.calls.length = 0;
  // Two calls in one answer, so that a second search is waiting while the first is under way.
  endpoint.answer(callsTools(['web_search', { query: '一' }], ['web_search', { query: '二' }]));
  const { page, told } = listeningPage();
  const messages = [{ role: 'user', content: '查' }];
  const id = await requestFrom(page, 'aiChat', { credentialId: model, messages });
  // Cancels only after the first search has reached the service; earlier there would be nothing to
  // interrupt.
  await expect.poll(() => services.calls.length).toBe(1);
  send('aiChatCancel', id);
  await expect.poll(() => told.at(-1)?.[0], { interval: 5 }).toBe('ai:chat:cancelled');
  // One start and one end: the second call is not even announced to the page.
  expect(told.map(([channel]) => channel).slice(0, -1)).toEqual(['ai:chat:tool_start', 'ai:chat:tool_end']);
  expect(services.calls).toHaveLength(1);
  expect([await request('webSearchGetStatus'), errors()]).toEqual(before);
});

test('the setting is checked, saved as a whole and read again', async () => {
  // Wrong shape, unknown field, wrong type, missing id and negative id each have to be named in
  // the error.
  const refused: [value: unknown, message: string][] = [
    [[], '入参必须是对象'],
    [{ enabled: true, credentialId: 1, baseUrl: 'x' }, '未知字段: baseUrl'],
    [{ enabled: 'true', credentialId: 1 }, 'enabled 必须是布尔值'],
    [{ enabled: true }, 'credentialId 必须是非负整数'],
    [{ enabled: true, credentialId: -1 }, 'credentialId 必须是非负整数'],
  ];
  for (const [value, message] of refused)
    await expect(request('webSearchSetConfig', value)).rejects.toThrow(message);

  // The id may arrive as text, but is saved and returned as a number.
  const saved = await request('webSearchSetConfig', { enabled: false, credentialId: '3' });
  expect(saved).toEqual({ enabled: false, credentialId: 3, updatedAt: expect.any(String) });
  expect(await request('webSearchGetConfig')).toEqual(saved);
  const file = dataPath('web-search-config.json');
  expect(readFileSync(file, 'utf8')).toBe(JSON.stringify(saved, null, 2));

  // The first text is valid JSON with an id of the wrong type and reads as off without a log
  // entry. The second is cut off, fails to parse and is what puts the title into the log.
  for (const damaged of ['{"enabled":true,"credentialId":"3"}', '{"ena']) {
    writeFileSync(file, damaged);
    expect(await request('webSearchGetConfig')).toEqual({ enabled: false, credentialId: 0 });
  }
  expect(errors()).toContain('联网搜索设置');
});
