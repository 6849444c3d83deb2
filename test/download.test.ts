/*
 * Quits the application while a local server still owes most of a reply, and checks that the
 * partial file disappears from the profile's download folder.
 */
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openApp } from './app';

test('quitting in the middle of a download leaves no file that looks whole', async () => {
  const server = createServer((_request, response) => {
    // Announces 100 bytes, sends four and never ends the reply, so the download stays in progress
    // until the application quits.
    response.writeHead(200, { 'content-length': 100 }).write('half');
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const profile = mkdtempSync(join(tmpdir(), 'kivoran-'));
  const downloads = () => readdirSync(join(profile, 'downloads'));
  const app = await openApp({ profile });
  const told = app.page.evaluate(
    (url) =>
      new Promise((resolve) => {
        api.taskOnProgress(resolve);
        void api.downloadExternal({ url });
      }),
    `http://127.0.0.1:${(server.address() as AddressInfo).port}/backup.tar`,
  );
  // Four of 100 bytes are 4 percent, while four bytes counted in megabytes round to 0.00.
  expect(await told).toMatchObject({ progress: 4, message: '0.00 / 0.00 MB', status: 'running' });
  expect(downloads()).toEqual(['backup.tar']);
  expect(await app.close()).toBe(0);
  expect(downloads()).toEqual([]);
  server.closeAllConnections();
  server.close();
  rmSync(profile, { recursive: true });
});
