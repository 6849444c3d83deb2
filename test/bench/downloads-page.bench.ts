/*
 * Measures how long the downloads page takes to open with 500 entries. A local server supplies
 * tiny files, which the page fetches one after another through the app before the clock starts.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { openApp } from '../app';
import { ms } from './figure';
import { timeUntilShown } from './until-shown';

export const name = '下载管理';

const DOWNLOADS = 500;

export async function run() {
  const server = createServer((_request, response) => response.end('content'));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const app = await openApp();
  await app.page.evaluate(
    async ([port, count]) => {
      for (let number = 1; number <= count; number++)
        await new Promise((resolve) => {
          // The listener is in place before its download begins, and removes itself at the first
          // event that carries a `savePath`. Only then does the next round start, which keeps the
          // downloads in the order of their numbers.
          const stop = api.taskOnProgress(({ savePath }) => savePath && resolve(stop()));
          void api.downloadExternal({ url: `http://127.0.0.1:${port}/backup-${number}.tar.gz` });
        });
    },
    [(server.address() as AddressInfo).port, DOWNLOADS] as const,
  );

  const opening = await timeUntilShown(app.page, '#/downloads', 'main article', '打开文件夹');
  // The first download is the list's last row.
  await app.page.waitForFunction(() => {
    // Runs again until it returns true, scrolling to whichever row is last at that moment. The
    // wait above has made sure that there is a row.
    const last = document.querySelector('main article:last-of-type')!;
    last.scrollIntoView();
    return last.ariaLabel === 'backup-1.tar.gz';
  });
  server.close();
  await app.close();
  return { [`打开有 ${DOWNLOADS} 个已完成下载的页面`]: ms(opening, { atMost: 500 }) };
}
