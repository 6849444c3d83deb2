/*
 * Starts the app on a profile whose database file is unreadable and checks that it reports the
 * damage, shows no invented figures, offers no import and leaves the file as it was.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openApp } from './app';

test('a console whose database is damaged does not pass for a new one', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'kivoran-'));
  const file = join(profile, 'kivoran', 'data', 'kvr.db');
  mkdirSync(join(file, '..'), { recursive: true });
  // Plain text, which no database engine can open.
  writeFileSync(file, 'half a database');
  const app = await openApp({ profile });
  const { page } = app;

  const notice = page.getByRole('alert').filter({ hasText: '请退出程序，用备份替换该文件' });
  await notice.getByText(`数据库 ${file} 无法读取`).waitFor();
  await app.shows('尚不清楚数据是否加密存储');
  // A zero would claim that the console is empty.
  expect(await page.locator('.el-statistic__number').allTextContents()).toEqual(['-', '-', '-', '-']);

  await app.visit('/system/settings');
  await app.shows('协同状态尚未读出');
  expect(await app.button('导入协同文件').count()).toBe(0);
  expect(await notice.isVisible()).toBe(true);

  await app.close();
  // Read after closing, so a write on exit would show too.
  expect(readFileSync(file, 'utf8')).toBe('half a database');
  rmSync(profile, { recursive: true, force: true });
});
