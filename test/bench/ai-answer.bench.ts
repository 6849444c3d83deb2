/*
 * Measures the chat window in the running app against a local chat endpoint. Five short answers
 * give the time from a first piece's arrival to its drawing. Then one long answer keeps growing
 * while the length of each frame is recorded, and last a chat of 2000 entries is imported from a
 * file. The phases share one page, so each one waits for the former answer to end before it goes
 * on.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { openApp } from '../app';
import { chunk, startChatEndpoint, startStream, type ChatReply } from '../peers/chat-endpoint';
import { ms } from './figure';
import { median } from './median';
import { timeUntilShown } from './until-shown';

export const name = 'AI 对话的窗口';

const KB = 1024;
const SECTION = `## 检查端口

先看**哪些端口**在监听，再核对 \`/etc/nginx\` 的配置，见 [站点管理](/website/site)：

\`\`\`bash
ss -ltnp | grep -v "127.0.0.1" > /tmp/ports.txt
\`\`\`

| 端口 | 用途 |
|---|---|
| 443 | HTTPS |

1. 备份配置
2. 重新加载服务

`;
/**
 * `length` counts characters, not bytes; the Chinese ones take three bytes each in UTF-8, so more
 * bytes are sent than the number says.
 */
const text = (length: number) => SECTION.repeat(Math.ceil(length / SECTION.length)).slice(0, length);

/** An answer that is long already when 100 pieces a second begin to arrive. */
const longAnswer =
  (isShown: Promise<unknown>): ChatReply =>
  async (response) => {
    startStream(response);
    response.write(chunk({ content: text(200 * KB) }));
    // The pieces are held back until the first 200 KB have been shown, so that drawing the bulk is
    // not counted among the frames.
    await isShown;
    // 12288 characters in pieces of 24 make 512 pieces, so the answer grows for about 5 seconds.
    // Without the `s` flag the dot would skip line breaks and the Markdown would run together.
    const pieces = text(12 * KB).match(/.{1,24}/gs)!;
    const began = performance.now();
    for (const [place, content] of pieces.entries()) {
      // Each piece is due at a time reckoned from the start, such as piece 100 after one second,
      // so a late timer does not put off the pieces behind it.
      await pause(began + place * 10 - performance.now());
      response.write(chunk({ content }));
    }
    response.end('data: [DONE]\n\n');
  };

/** The frames that the page draws until the answer has ended, in milliseconds. */
async function framesOfAnswer(page: Page): Promise<number[]> {
  const frames = await page.waitForFunction(async () => {
    const frames: number[] = [];
    const isAnswering = () => document.querySelector('.chat-input .el-button--warning');
    for (let last = performance.now(); isAnswering();) {
      const now = await new Promise<number>((resolve) => requestAnimationFrame(resolve));
      // The callback receives the time at which its frame began, so a difference spans one frame
      // to the next, whatever work lay between.
      frames.push(now - last);
      last = now;
    }
    return frames;
  });
  return frames.jsonValue();
}

/** From the arrival of an answer's first piece until it is drawn. */
async function firstPiece(page: Page, text: string): Promise<number> {
  const time = await page.waitForFunction(async (text) => {
    const arrived = await new Promise<number>((resolve) => {
      const stop = api.aiChatOnChunk(() => {
        stop();
        resolve(performance.now());
      });
    });
    const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
    // Earlier rounds leave answers with the same words on the page, so the last one is looked at.
    // A frame callback runs before its frame is painted, hence one more frame after the text is
    // found.
    while (![...document.querySelectorAll('.answer')].at(-1)?.textContent.includes(text)) await nextFrame();
    await nextFrame();
    return performance.now() - arrived;
  }, text);
  return time.jsonValue();
}

export async function run() {
  const endpoint = await startChatEndpoint();
  const app = await openApp();
  const { page } = app;
  await page.evaluate(
    (config) => api.credentialCreate({ name: '模型', type: 'ai-openai', config }),
    endpoint.config,
  );
  await page.getByRole('button', { name: 'AI 助手' }).click();
  const input = page.getByPlaceholder('输入消息');
  const ask = async () => {
    await input.fill('你好');
    await input.press('Enter');
  };

  const firsts: number[] = [];
  for (let round = 0; round < 5; round++) {
    // Listening begins before the question is sent; the other way round, the first piece could
    // arrive unheard.
    const first = firstPiece(page, '好的。');
    await ask();
    firsts.push(await first);
    await page.getByRole('button', { name: '发送' }).waitFor();
  }

  // The endpoint and this function wait for the same promise, so the pieces and the recording of
  // frames begin together. The heading recurs throughout the text, hence `first()`.
  const isShown = page
    .getByText('检查端口')
    .first()
    .waitFor()
    .then(() => pause(1000));
  endpoint.answer(longAnswer(isShown));
  await ask();
  await isShown;
  const frames = await framesOfAnswer(page);

  const file = join(app.profile, 'chat.json');
  // 2000 entries of 4608 characters come to 9.2 million. The number at the end of each lets the
  // last be found: 1999 is odd, so it is an assistant's entry.
  const entries = Array.from({ length: 2000 }, (_, place) => ({
    role: place % 2 ? 'assistant' : 'user',
    content: text(4.5 * KB) + place,
  }));
  writeFileSync(file, JSON.stringify(entries));
  app.answerDialogs(file);
  const imported = await timeUntilShown(page, '[aria-label="导入对话"]', '.answer', '1999');

  await app.close();
  await endpoint.stop();
  return {
    '首段文字从到达到显示（中位数）': ms(median(firsts), { atMost: 50 }),
    '每秒 100 段写入 200 KB 的回答，最长一帧': ms(Math.max(...frames), { atMost: 50 }),
    '同上，一帧的中位数': ms(median(frames)),
    '导入 10 MB 的对话到显示': ms(imported, { atMost: 1000 }),
  };
}
