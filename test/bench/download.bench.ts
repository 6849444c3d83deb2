import { createReadStream, mkdirSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { finished } from 'node:stream/promises';
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { figure } from './figure';
import { followTask } from './in-console';

export const name = '下载到本机';

const FILES = 10_000;
const GIGABYTE = 1024 ** 3;

export async function run() {
  const app = await openApp();
  const fleet = fleetOf(app.page);
  const { root } = await fleet.startNode(1);
  writeFileSync(join(root, 'large.bin'), '');
  truncateSync(join(root, 'large.bin'), GIGABYTE);
  // How fast the node's disk reads is not the console's matter.
  await finished(createReadStream(join(root, 'large.bin')).resume());
  // All in one folder: sub-folders would count towards the limit, which the files alone reach.
  mkdirSync(join(root, 'many'));
  for (let index = 0; index < FILES; index++)
    writeFileSync(join(root, 'many', `${index}.txt`), `第 ${index} 个文件`);
  const events = await app.page.evaluateHandle(() => {
    const count = { events: 0 };
    api.taskOnProgress(() => void count.events++);
    return count;
  });

  const file = {
    nodeId: '1',
    path: '/file/download?path=%2F&name=large.bin&type=file',
    filename: 'large.bin',
  };
  const large = await followTask(app, () => app.page.evaluate((file) => api.downloadNodeFile(file), file));
  const { events: told } = await events.jsonValue();
  const many = await followTask(app, () =>
    app.page.evaluate(() => api.downloadNodeDir({ nodeId: '1', path: '/many' })),
  );
  await fleet.stop();
  await app.close();
  return {
    '下载 1 GB': figure(1024 / large.seconds, 'MB/s', { atLeast: 200 }),
    主进程内存增长: figure(large.grown, 'MB', { atMost: 50 }),
    每秒进度事件: figure(told / large.seconds, '个', { atMost: 10 }),
    '含 10000 个小文件的文件夹': figure(many.seconds, 's', { atMost: 60 }),
  };
}
