/*
 * Measures one 1 GB upload from the app to a node peer: throughput, the growth that `measure`
 * reports, and progress events per second. The node discards what it receives and the file is read
 * once beforehand, so that neither disk decides the result.
 */
import { createReadStream, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { finished } from 'node:stream/promises';
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { figure } from './figure';
import { measure } from './in-console';

export const name = '上传到节点';

export async function run() {
  const app = await openApp();
  const fleet = fleetOf(app.page);
  const node = await fleet.startNode(1);
  // How fast this machine's disk writes is not the console's matter.
  node.answer('POST /file/upload', async ({ request }) => {
    // The answer waits for the whole body, so the timing covers all the bytes.
    await finished(request.resume());
    return { success: true };
  });
  const file = { localPath: join(app.profile, 'large.bin'), path: '/', name: 'large.bin' };
  writeFileSync(file.localPath, '');
  // Extends the empty file to 1 GiB without writing its content, hence the 1024 MB divided by the
  // seconds below.
  truncateSync(file.localPath, 1024 ** 3);
  // Nor is how fast it reads.
  await finished(createReadStream(file.localPath).resume());
  // The counter stays in the page behind this handle and is read once the upload is over.
  const events = await app.page.evaluateHandle(() => {
    const count = { events: 0 };
    api.uploadOnProgress(() => void count.events++);
    return count;
  });
  const { seconds, grown } = await measure(app, () =>
    app.page.evaluate((file) => api.uploadFile(1, file), file),
  );
  const { events: told } = await events.jsonValue();
  await fleet.stop();
  await app.close();
  return {
    '上传 1 GB': figure(1024 / seconds, 'MB/s', { atLeast: 200 }),
    主进程内存增长: figure(grown, 'MB', { atMost: 50 }),
    每秒进度事件: figure(told / seconds, '个', { atMost: 10 }),
  };
}
