/*
 * Measures the cloud storage pages on a folder of 10,000 files: typing in the SFTP file search and
 * opening the folder over WebDAV. Both protocols reach the same folder on disk, by its full path
 * over SFTP and as a folder at the top of the WebDAV peer. The credentials must exist before the
 * pages open, since the SSH one is picked there by name.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { openApp } from '../app';
import { startSshd } from '../peers/sshd';
import { startWebdav } from '../peers/webdav';
import { ms } from './figure';
import { median } from './median';
import { typingTime } from './typing-time';
import { timeUntilShown } from './until-shown';

export const name = '云存储页面';

const ENTRIES = 10_000;

export async function run() {
  const [sshd, webdav, app] = await Promise.all([startSshd(), startWebdav(), openApp()]);
  const { page } = app;
  const crowded = join(webdav.files, 'crowded');
  mkdirSync(crowded);
  for (let index = 0; index < ENTRIES; index++) writeFileSync(join(crowded, `photo-${index}.jpg`), '');
  for (const credential of [
    { name: '服务器', type: 'ssh', config: sshd.config },
    { name: '网盘', type: 'webdav', config: webdav.config },
  ])
    await page.evaluate((credential) => api.credentialCreate(credential), credential);

  await page.evaluate(() => void (location.hash = '#/cloud/sftp'));
  await app.choose('请选择 SSH 凭证', '服务器');
  const search = page.getByPlaceholder('搜索文件名...');
  // Walks down from the root: /tmp/a/crowded becomes three clicks, on tmp, a and crowded. The
  // search narrows each listing to the wanted row.
  for (const folder of crowded.split('/').filter(Boolean)) {
    await search.fill(folder);
    await page.locator('.el-table').getByRole('button', { name: folder, exact: true }).click();
  }
  // With the last folder's name still in the search, the files could stay filtered out of the
  // count.
  await search.fill('');
  await app.shows(`共 ${ENTRIES + 1} 条数据`);
  const keys = await typingTime(page, 'photo-1234');

  await timeUntilShown(page, '#/cloud/webdav', '.el-table__row', 'crowded');
  const opening = await timeUntilShown(page, '.el-table .folder', '.el-table__row', 'photo-0.jpg');
  await Promise.all([app.close(), sshd.stop(), webdav.stop()]);
  return {
    [`在 ${ENTRIES} 个 SFTP 条目中筛选，每次按键（中位数）`]: ms(median(keys), { atMost: 50 }),
    其中最慢的一次: ms(Math.max(...keys)),
    [`打开有 ${ENTRIES} 个文件的 WebDAV 文件夹`]: ms(opening),
  };
}
