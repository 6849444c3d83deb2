/*
 * Works through the dialogs behind the banner, for encrypted storage and for the certificate
 * authority, on one profile directory that outlives a single run of the app. That lets a test
 * close the app, alter its database and open it again. The order of the tests matters: enabling
 * starts from the banner that says encryption is off, so each test that switches it on also ends
 * with it off. A test usually opens a dialog from the banner, starts a task there, and then
 * follows the progress dialog or leaves it in the background.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import initSqlJs from 'sql.js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { fleetOf } from './peers/fleet/in-application';

const profile = mkdtempSync(join(tmpdir(), 'kivoran-'));
const PASSWORD = '换设备也能打开的密码';
let app: App;
let page: Page;

/**
 * Runs again in the middle of a test after a restart. It replaces the shared app and page, and the
 * helpers read those at each call, so they act on the new window.
 */
async function start() {
  app = await openApp({ profile });
  page = app.page;
  await app.visit('/node/list');
  // The overview, which the window begins with, has a banner of its own.
  await page.getByText('添加节点').first().waitFor();
}
beforeAll(start);
afterAll(async () => {
  // The app has to let go of its files before the profile is removed.
  await app.close();
  rmSync(profile, { recursive: true, force: true });
});

const banner = () => page.locator('.banner').textContent();

/** Opens the dialog behind one of the things that the banner tells in turn. */
async function manage(told: string) {
  // Each round presses 下一条 at most once and reads again, so the poll walks through the messages
  // until the wanted one is up. With a single message that button is absent and the text is just
  // read.
  await expect
    .poll(async () => {
      // After a press, what is told stays long enough to be pressed itself.
      if (await app.button('下一条').count()) await app.button('下一条').click();
      return banner();
    })
    .toContain(told);
  await app.button('详情').click();
}

/** Sees how the task ended and what it said. */
async function followToEnd(task: string, outcome: string, said: string) {
  const monitor = app.dialog('任务进度');
  await monitor.getByText(task).waitFor();
  // A new authority takes its time on a busy machine.
  await monitor.getByText(outcome, { exact: true }).waitFor({ timeout: 40_000 });
  // The log lines are looked for only after this part is unfolded; the same text may occur in more
  // than one of them.
  await monitor.getByText(/^详细日志/).click();
  await monitor.getByText(said).first().waitFor();
  await monitor.getByRole('button', { name: '关闭' }).click();
}

/** The banner tells the end by itself. */
const leaveInBackground = () => app.closeMonitor();

async function enable() {
  await manage('暂未开启加密存储');
  const form = app.dialog('数据加密管理');
  // The blanks around the password do not count: the confirmation below is typed without them and
  // is accepted, and the recovery later works without them too.
  await form.getByLabel('加密密码').fill(` ${PASSWORD} `);
  await form.getByLabel('确认密码').fill('换设备也打不开');
  // Takes the focus out of the confirmation field before its message is awaited.
  await form.getByLabel('加密密码').focus();
  await form.getByText('两次输入的密码不一致').waitFor();
  expect(await app.button('启用加密').isDisabled()).toBe(true);
  await form.getByLabel('确认密码').fill(PASSWORD);
  await form.getByText('两次输入的密码不一致').waitFor({ state: 'hidden' });
  await page.keyboard.press('Enter');
}

test('a new authority cuts off every node until it has a certificate of the new one', async () => {
  const before = fleetOf(page);
  await before.startNode(1);
  // Gives a string either way, the status or the message of the failure, so that a refused
  // connection can be compared instead of failing the evaluate call.
  const ask = () =>
    page.evaluate(() =>
      api.transportHttp(1, { path: '/version' }).then(
        ({ status }) => String(status),
        (failure: Error) => failure.message,
      ),
    );
  expect(await ask()).toBe('200');

  await manage('mTLS 安全通信证书正常');
  await app.button('重新生成 CA').click();
  const phrase = app.dialog('确认重新生成 CA').getByRole('textbox');
  await phrase.fill('ojriwyc,rujugbtqpwum');
  expect(await app.button('确认重新生成').isDisabled()).toBe(true);
  // Differs from the refused phrase in its comma, which is the full-width one here. The blanks at
  // both ends, the last one a full-width space, do no harm.
  await phrase.fill(' ojriwyc，rujugbtqpwum　');
  await app.button('确认重新生成').click();
  await page.getByText('CA 证书已重新生成').waitFor();
  await app.dialog('CA 证书管理').waitFor({ state: 'hidden' });
  // The same node is still running with the certificate it got from the earlier authority.
  expect(await ask()).toContain('对方证书不是本控制台签发的');
  await before.stop();

  // A fleet started after the change gets its certificate from the new authority, so the same
  // request succeeds again.
  const after = fleetOf(page);
  await after.startNode(1);
  expect(await ask()).toBe('200');
  await after.stop();
});

test('encryption is switched on, and off again with this device', async () => {
  await enable();
  await followToEnd('启用数据加密', '已完成', '加密初始化成功，开始批量加密已有数据');
  await manage('数据加密已开启');
  await app.button('关闭加密').click();
  // Goes back from the choice of ways to the first view, and the way forward must still work after
  // that.
  await app.button('返回').click();
  await app.button('关闭加密').click();
  await page.getByText('设备验证关闭').click();
  await followToEnd('关闭数据加密', '已完成', 'CA 证书解密完成');
});

/** What a database lacks that was brought from another device. */
async function forgetDevice() {
  // sql.js works on a copy in memory, so the deletion reaches the disk only through export and the
  // write. The app must be closed meanwhile, or its own writes and this one could undo each other.
  const path = join(app.data, 'kvr.db');
  const { Database } = await initSqlJs();
  const database = new Database(readFileSync(path));
  database.run("DELETE FROM config WHERE key = 'crypto:c1'");
  writeFileSync(path, database.export());
  database.close();
}

test('data of another device opens with the recovery password', async () => {
  await enable();
  await leaveInBackground();
  // Waits for the task left in the background, so that the app is not closed halfway through
  // encrypting.
  await expect.poll(banner).toContain('数据加密已开启');
  await app.close();
  await forgetDevice();
  await start();

  await manage('当前设备无法解密');
  // While the data cannot be read, the banner has nothing else to turn to.
  expect(await app.button('下一条').count()).toBe(0);
  await app.button('使用恢复密钥').click();
  // A locator is looked up at each use, so this one also serves the dialog that is opened a second
  // time below.
  const password = app.dialog('数据加密管理').getByLabel('恢复密钥');
  await password.fill('短');
  await app.button('恢复').click();
  await page.getByText('密码至少 8 个字符').waitFor();
  // Long enough to pass the form, unlike the single character before, so the refusal comes from
  // the task itself.
  await password.fill('这不是那一个恢复密钥');
  await app.button('恢复').click();
  await followToEnd('关闭数据加密', '失败', '恢复密钥不正确');

  // A wrong password must leave the data as it was, still open to the right one.
  await manage('当前设备无法解密');
  await app.button('使用恢复密钥').click();
  await password.fill(PASSWORD);
  await app.button('恢复').click();
  await followToEnd('关闭数据加密', '已完成', '恢复密钥验证成功');
  await manage('mTLS 安全通信证书正常');
  // Closes the dialog that manage opened, so it does not cover the window for the next test.
  await page.keyboard.press('Escape');
});

test('encrypted data can be given up', async () => {
  await enable();
  await leaveInBackground();
  await manage('数据加密已开启');
  await app.button('关闭加密').click();
  await page.getByText('放弃加密数据').click();
  expect(await app.button('确认放弃数据').isDisabled()).toBe(true);
  await app.dialog('数据加密管理').getByRole('textbox').fill('ijtygtotmu');
  await app.button('确认放弃数据').click();
  // The log shows a new authority being made as part of giving the data up. The banner then
  // returns to its state before encryption.
  await followToEnd('关闭数据加密', '已完成', '正在重新生成 CA 证书');
  await manage('暂未开启加密存储');
});
