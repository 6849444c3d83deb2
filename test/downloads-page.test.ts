import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { freePort } from './peers/port';

const MEGABYTE = Buffer.alloc(1024 * 1024);

/** Replies that have sent their first megabyte, by path. */
const begun = new Map<string, ServerResponse>();
const server = createServer(({ url }, response) => {
  if (url === '/missing') return void response.writeHead(404).end();
  // Only this path announces a length, so its card can show a total; other replies are of unknown
  // size and show just the amount received.
  if (url === '/sized.bin') response.setHeader('Content-Length', 2 * MEGABYTE.length);
  begun.set(url!, response);
  response.write(MEGABYTE);
});
let origin: string;
let app: App;

/** Holds an `xdg-open` that only writes down what it is given. */
const programs = mkdtempSync(join(tmpdir(), 'kivoran-programs-'));
const opened = () => readFileSync(join(programs, 'opened'), 'utf8').trim().split('\n');

const card = (name: string) => app.page.getByRole('article', { name });
const answer = (title: string) => button(app.dialog(title), '确定').click();

async function download(address: string) {
  await app.page.getByLabel('下载地址').fill(address);
  await app.page.keyboard.press('Enter');
}

beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  writeFileSync(join(programs, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${programs}/opened'\n`, {
    mode: 0o755,
  });
  // The folder comes first in PATH, so its `xdg-open` is found before one that the system may
  // have.
  app = await openApp({ env: { PATH: `${programs}:${process.env.PATH}` } });
  await app.visit('/downloads');
});
afterAll(async () => {
  // Replies such as that for running.iso are never ended, and `close` alone would wait for them.
  server.closeAllConnections();
  server.close();
  await app.close();
});

test('a download is started, followed and opened', async () => {
  await app.shows('暂无下载任务');
  await download('   ');
  expect(await app.button('下载').isDisabled()).toBe(true);
  await download('ftp://127.0.0.1/file');
  await app.shows('仅支持 http 和 https 协议');

  await download(`  ${origin}/sized.bin `);
  await card('sized.bin').getByText('1.00 / 2.00 MB').waitFor();
  await app.button('清理').click();
  await app.shows('没有可清理的任务');

  // The second megabyte completes the announced two, which lets the download finish.
  begun.get('/sized.bin')!.end(MEGABYTE);
  await card('sized.bin').getByText('下载完成').waitFor();
  await button(card('sized.bin'), '打开文件').click();
  await expect.poll(opened).toEqual([`${app.profile}/downloads/sized.bin`]);
  await button(card('sized.bin'), '打开文件夹').click();
  await expect.poll(() => opened()[1]).toBe(`${app.profile}/downloads`);
});

test('a download of unknown size is cancelled, and its record deleted', async () => {
  await download(`${origin}/endless.iso`);
  await card('endless.iso').getByText('已下载 1.00 MB').waitFor();
  await button(card('endless.iso'), '取消').click();
  await answer('取消确认');
  await card('endless.iso').getByText('已取消').waitFor();

  await button(card('endless.iso'), '删除').click();
  await answer('删除确认');
  await card('endless.iso').waitFor({ state: 'detached' });
});

test('clearing takes the ended downloads, and leaves running ones, other tasks and the files', async () => {
  // The connection is expected to fail, which gives an ended task that is no download and must
  // survive the clearing.
  const host = { host: '127.0.0.1', port: await freePort(), username: 'root', password: 'x' };
  const other = await app.page.evaluate((given) => api.taskCreateSsh({ ...given, command: 'true' }), host);
  const statusOfOther = async () => (await app.page.evaluate((id) => api.taskDetail(id), other))?.status;
  await expect.poll(statusOfOther).toBe('failed');
  await download(`${origin}/missing`);
  await card('missing').getByText('失败').waitFor();
  await download(`${origin}/running.iso`);
  await card('running.iso').getByText('已下载 1.00 MB').waitFor();

  await app.button('清理').click();
  // The two are sized.bin, completed in the first test, and the failed one; endless.iso was
  // already deleted, and running.iso has not ended.
  await app.shows('确定要清理 2 个已完成的下载记录吗？');
  await answer('清理确认');
  await app.shows('清理完成，共清除 2 个任务');
  await expect.poll(() => app.page.getByRole('article').count()).toBe(1);
  expect(await statusOfOther()).toBe('failed');
  // Clearing removes records only, so sized.bin is still on disk, while the cancelled endless.iso
  // left no file.
  expect(readdirSync(`${app.profile}/downloads`)).toEqual(['running.iso', 'sized.bin']);
});
