/*
 * Drives the chat assistant of a running console against a chat endpoint that the tests start
 * themselves, and checks both what the window shows and what the endpoint received. The
 * application, its main page and the endpoint are shared, so the tests work one after another on a
 * single conversation. A typical test prepares replies with endpoint.answer, sends a question
 * through ask, waits for text with showsPart and empties the conversation with clear. Later tests
 * rely on that empty start, and on the page and panel that earlier ones left open.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import {
  answersJson,
  breaksOff,
  callsTools,
  failsInStream,
  fallsSilent,
  says,
  saysInFragments,
  startChatEndpoint,
} from './peers/chat-endpoint';

let app: App;
let page: Page;
let endpoint: Awaited<ReturnType<typeof startChatEndpoint>>;

const panel = () => page.getByRole('region', { name: 'AI 助手' });
/**
 * Fits the field of the panel as well as that of the full page, whose placeholders differ. Only
 * one of them may be present when it is used, since Playwright refuses to act on two matches.
 */
const input = () => page.getByPlaceholder(/输入消息|随时向我提问/);
/**
 * Takes the last match because a phrase such as the note below an answer can occur several times.
 * Text left from an earlier turn would satisfy it too, which is one reason to clear between tests.
 */
const showsPart = (text: string) => page.getByText(text).last().waitFor();

async function ask(question: string) {
  await input().fill(question);
  await input().press('Enter');
}
/**
 * Waits for the greeting, so that the next question cannot be asked while the old messages are
 * still there.
 */
async function clear() {
  await app.button('清空对话').click();
  await page.locator('.el-message-box').getByRole('button', { name: '确定' }).click();
  await page.getByText('嗨，我是Vessa').waitFor();
}

beforeAll(async () => {
  endpoint = await startChatEndpoint();
  app = await openApp();
  page = app.page;
  await page.setViewportSize({ width: 800, height: 700 });
  await app.button('AI 助手').click();
  await showsPart('未检测到可用的大模型凭证');
  // Without a credential there is no model to ask, so the field has to be locked until one exists.
  expect(await input().isDisabled()).toBe(true);
  await page.evaluate(
    (config) => api.credentialCreate({ name: '模型', type: 'ai-openai', config }),
    endpoint.config,
  );
  // The credential was created through the api and not through the panel, which has to be told to
  // look again.
  await app.button('刷新').click();
});
afterAll(async () => {
  await app.close();
  await endpoint.stop();
});

test('an answer begins in the panel, uses the manual and goes on in the page', async () => {
  // One question takes two replies here: the first asks for a tool, the second answers once the
  // tool's result is back.
  endpoint.answer(callsTools(['get_feature_docs', {}]), saysInFragments('请看**节点列表**。'));
  await ask('怎么加节点？');
  await showsPart('查阅功能文档');
  await page.locator('strong', { hasText: '节点列表' }).waitFor();
  await showsPart('以上内容由 AI 生成');

  // This answer is still under way when the view changes, so the same turn must go on in the full
  // page and be stopped from there.
  endpoint.answer(fallsSilent('正在想'));
  await ask('然后呢？');
  await showsPart('正在想');
  await app.button('全屏').click();
  await panel().waitFor({ state: 'detached' });
  expect(await app.button('关闭 AI 助手').count()).toBe(0);
  await showsPart('正在想');
  await app.button('停止生成').click();
  // Stopping has to reach the endpoint and not just the display. The last call is looked up anew
  // at each attempt.
  await expect.poll(() => endpoint.calls.at(-1)!.stopped).toBe(true);
  await app.button('发送').waitFor();
  expect(await input().isEnabled()).toBe(true);
  await app.visit('/tasks/queue');
  // Until the full page's field is gone, input() could find two fields.
  await page.getByPlaceholder('随时向我提问').waitFor({ state: 'detached' });
  await clear();
});

test.each([
  [
    'an answer in one piece',
    answersJson({ choices: [{ message: { content: '好的。' } }] }),
    /^好的。\s*以上/,
  ],
  ['an error with status 200', failsInStream('额度已用完'), /^\[请求失败\] 额度已用完$/],
  ['a refused key', answersJson({ error: '被拒' }, 401), /^\[请求失败\] API Key 无效.* \(401\): .*被拒/],
  [
    "a failure that quotes the model's template",
    answersJson(
      { error: { message: "Value is not callable: null at {{ text.split('</think>')[-1] }}" } },
      500,
    ),
    /^\[请求失败\] 服务商暂时无法应答.* \(500\): .*Value is not callable.*<\/think>/,
  ],
  ['a broken connection', breaksOff('半句'), /^半句\s*以上.*\n*\[请求失败\]/],
  ['an empty answer', says(), /^（没有返回内容）$/],
])('%s ends the turn in one clear way', async (_, reply, shown) => {
  endpoint.answer(reply);
  await ask('你好');
  await app.button('发送').waitFor();
  // Joins the texts of the turn's answers before matching. The patterns are anchored at the start,
  // so a message left from the previous row would make them fail.
  await expect.poll(async () => (await page.locator('.answer').allInnerTexts()).join('\n')).toMatch(shown);
  expect(await input().isEnabled()).toBe(true);
  await clear();
});

test('the Enter that takes a suggestion of an input method sends nothing', async () => {
  // The endpoint keeps the calls of earlier tests, so the count is compared with this one and not
  // with zero.
  const asked = endpoint.calls.length;
  await input().fill('请问');
  const devtools = await page.context().newCDPSession(page);
  // Opens a composition as an input method would, with the caret after the six characters of "ni
  // hao". The Enter falls while it is open, and the inserted text then replaces it: 请问 becomes
  // 请问你好.
  await devtools.send('Input.imeSetComposition', { text: 'ni hao', selectionStart: 6, selectionEnd: 6 });
  await page.keyboard.press('Enter');
  await devtools.send('Input.insertText', { text: '你好' });
  expect(await input().inputValue()).toContain('请问你好');
  expect(endpoint.calls).toHaveLength(asked);
  await devtools.detach();
  // Filling replaces the text left in the field, and this Enter, with no composition open, does
  // send.
  await ask('你好');
  await showsPart('好的。');
  await clear();
});

test('text selected on a page goes along with the question', async () => {
  await app.visit('/about');
  await panel().getByRole('button', { name: '关闭' }).click();
  const selected = '一个窗口，管好每一台服务器';
  const heading = page.getByText(selected);
  await heading.selectText();
  await heading.click({ button: 'right' });
  await page.getByRole('menuitem', { name: '问 AI' }).click();
  await showsPart('已载入页面上下文，发送时将一并提交');
  await ask('什么意思？');
  await showsPart('以上内容由');
  // The conversation was empty, so the request holds the system message first and this question
  // second. With older turns left in it, the second place would belong to one of those.
  const [system, question] = endpoint.calls.at(-1)!.body.messages;
  expect(question!.content).toBe(`${selected}\n\n什么意思？`);
  expect(system!.content).toContain('用户选中了一段文本');
  await clear();
});

test('a pasted picture is sent, and the conversation survives export and import', async () => {
  const icon = join(import.meta.dirname, '../resources/icon.png');
  const picture = `data:image/png;base64,${readFileSync(icon, 'base64')}`;
  // Builds the paste inside the page, since a File cannot be passed into it. The picture travels
  // as base64 text; the part after the comma is decoded into one character per byte.
  await input().evaluate((field, picture) => {
    const bytes = Uint8Array.from(atob(picture.split(',')[1]!), (byte) => byte.charCodeAt(0));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([bytes], 'a.png', { type: 'image/png' }));
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, picture);
  await page.getByAltText('预览').waitFor();
  await ask('这是什么？');
  await showsPart('以上内容由');
  // With a picture the content is a list of parts, text first, where a plain question is sent as a
  // single string.
  expect(endpoint.calls.at(-1)!.body.messages.at(-1)!.content).toEqual([
    { type: 'text', text: '这是什么？' },
    { type: 'image_url', image_url: { url: picture } },
  ]);

  const file = join(app.profile, 'chat.json');
  // Two answers for two dialogs: the first names the file to export to, the second the same file
  // to import from.
  app.answerDialogs(file, file);
  await app.button('导出对话').click();
  await showsPart('对话已导出');
  await clear();
  await app.button('导入对话').click();
  // Two records are the question and its answer.
  await showsPart('已导入 2 条对话记录');
  expect(await page.getByAltText('图片', { exact: true }).getAttribute('src')).toBe(picture);
  await clear();
});

test('a long conversation is shown at its end; earlier messages come above what is read', async () => {
  const list = page.locator('.messages');
  // Allows less than one pixel, because scrollTop can be a fraction while the two heights are
  // rounded.
  const isAtEnd = () =>
    list.evaluate(({ scrollTop, scrollHeight, clientHeight }) => scrollHeight - clientHeight - scrollTop < 1);
  const steps = '## 步骤\n\n```bash\ndf -h\n```\n\n1. 一\n2. 二\n\n'.repeat(200);
  const entries = Array.from({ length: 30 }, (_, index) => ({
    role: 'assistant',
    content: `答${index}。\n\n${steps}`,
  }));
  // An imported file may hold a tool and a status that the console doesn't know, and the entry
  // must still appear. As the last one, it also tells that the end of the list has been drawn.
  const odd = { role: 'assistant', content: '', isToolCall: true, toolName: '新工具', toolStatus: '?' };
  const file = join(app.profile, 'long.json');
  writeFileSync(file, JSON.stringify([...entries, odd]));
  app.answerDialogs(file);
  await app.button('导入对话').click();
  await showsPart('新工具');
  await expect.poll(isAtEnd).toBe(true);

  // Sends the long text in pieces of up to 500 characters, line breaks included: 37 characters
  // repeated 200 times are 7400, so 14 full pieces and one of 400. The list has to stay at its end
  // while it grows.
  endpoint.answer(says(...steps.match(/.{1,500}/gs)!, '写完了'));
  await ask('再来');
  await showsPart('写完了');
  await app.button('发送').waitFor();
  await expect.poll(isAtEnd).toBe(true);

  await list.evaluate((element) => void (element.scrollTop = 0));
  const earlier = page.getByRole('button', { name: '加载更早的消息' });
  const first = page.locator('.answer').first();
  // Finds the message by its own text, read once now. The locator "first" is evaluated anew on
  // each use and would mean another message after earlier ones are put above.
  const read = page.getByText((await first.locator('p').first().textContent())!, { exact: true });
  const place = async () => Math.round((await read.boundingBox())!.y);
  const before = await place();
  await earlier.click();
  // The position is worth comparing only once the earlier messages have been added.
  await expect.poll(() => page.locator('.answer').count()).toBeGreaterThan(6);
  expect(Math.abs((await place()) - before)).toBeLessThan(3);
  await clear();
});

test('the panel opens where it fits, follows its header and stays within the window', async () => {
  const place = async () => {
    const { x, y } = (await panel().boundingBox())!;
    return [x, y];
  };
  // Opened afresh, the panel takes its starting place, which depends on the window size of 800 by
  // 700 set at the beginning.
  await panel().getByRole('button', { name: '关闭' }).click();
  await app.button('AI 助手').click();
  expect(await place()).toEqual([360, 70]);
  // An exact match, as the greeting contains the name as well.
  await page.getByText('Vessa', { exact: true }).hover();
  await page.mouse.down();
  await page.mouse.move(300, 5, { steps: 3 });
  // Lies 100 pixels beyond the right edge, yet the panel may go no further than x = 380.
  await page.mouse.move(900, 5);
  await page.mouse.up();
  // Moves on after the release: a panel that still followed the pointer would leave its place.
  await page.mouse.move(100, 300);
  expect(await place()).toEqual([380, 38]);
});

test('links open pages of the console and of the web; nothing else in an answer leads or loads anywhere', async () => {
  // Records from before the answer is drawn, so that a picture loading at once would be noticed.
  const requested: string[] = [];
  page.on('request', (request) => requested.push(request.url()));
  endpoint.answer(
    says(
      `[相对](database/redis) [主机](//host/x) [窗口](/browser) [页面](/node/container)
       [网页](http://127.0.0.1:9/docs) [邮件](mailto:a@b.cn) ![图](//host/x.png)
       <img src="http://127.0.0.1:9/x.png" onerror="document.title='x'"><script>document.title='x'</script>`,
    ),
  );
  await ask('链接');
  await showsPart('以上内容由');
  const address = page.url();
  // None of these may lead away, by a plain click or by the middle button, which normally opens a
  // new window.
  for (const name of ['相对', '主机', '邮件', '窗口']) {
    await page.getByRole('link', { name }).click();
    await page.getByRole('link', { name }).click({ button: 'middle' });
  }
  await page.getByRole('link', { name: '网页' }).click();
  // Fails if no such window appears in time; the web link opens there while the main page keeps
  // its address.
  await app.window(/#\/browser$/);
  expect(page.url()).toBe(address);
  expect(requested).toEqual([]);
  expect(await page.title()).not.toBe('x');
  expect(app.log().filter(({ title }) => title === '外链')).toEqual([]);

  await page.getByRole('link', { name: '页面' }).click();
  await page.waitForURL(/#\/node\/container$/);
  // The conversation must still be shown after the page beneath it has changed.
  await showsPart('以上内容由');
  await clear();
});
