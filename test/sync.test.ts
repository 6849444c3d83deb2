/*
 * Runs two desktops against one WebDAV storage and drives them through their own pages. The first
 * becomes the primary and exports a protected bundle, which the second imports to become its
 * replica. The tests share both apps and the storage and build on each other in the order written:
 * the authority change needs the pairing, the backup is a copy of the primary's data, and the last
 * test stops the storage.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { openApp, type App } from './app';
import { startWebdav } from './peers/webdav';

const PASSWORD = 'correct horse';
/** Some answers wait for new key pairs. */
const PATIENCE = 40_000;

let storage: Awaited<ReturnType<typeof startWebdav>>;
let primary: App;
let replica: App;

const nodesOf = ({ page }: App) =>
  page.evaluate(async () => (await api.nodeList()).map(({ address, remark }) => `${remark} ${address}`));

/** Sees the banner and the settings page as an operator does. */
const says = ({ page }: App, text: string | RegExp) =>
  page.getByText(text).first().waitFor({ timeout: PATIENCE });

const press = ({ page }: App, name: string) =>
  page.getByRole('button', { name, exact: true }).first().click();

const openSettings = (app: App) => press(app, '设置');

beforeAll(async () => {
  storage = await startWebdav();
  [primary, replica] = await Promise.all([openApp(), openApp()]);
});
afterAll(async () => {
  // The apps may be undefined here when the setup failed, and the cleanup must not hide that
  // failure with one of its own.
  await Promise.all([primary?.close(), replica?.close()]);
  await storage?.stop();
});

test('a second desktop follows the first through a WebDAV folder', { timeout: 180_000 }, async () => {
  const { page } = primary;
  await page.evaluate(async (config) => {
    // The first upload needs two key pairs of its own; on a busy machine it must not wait for the authority's too.
    await api.nodeCaExpiry();
    await api.credentialCreate({ name: '中转', type: 'webdav', config });
    await api.nodeAdd({ id: 1, type: '1', address: '10.0.0.1:3008', remark: '北京' });
  }, storage.config);

  await openSettings(primary);
  await page.getByText('选择凭证').click();
  await page.getByRole('option', { name: '中转（WEBDAV）' }).click();
  await press(primary, '开启同步');
  await says(primary, '主端同步已开启（上传 1 个节点，seq=1）');
  // Adding the node may have caused an upload of its own.
  await says(primary, /上次上传 .* · 上传成功 · seq [12]/);

  const bundle = join(primary.profile, 'kvr-sync.dat');
  await press(primary, '导出协同文件');
  // Seven characters, one fewer than the minimum of eight, so the dialog must stay open and take
  // the longer password next.
  await page.getByPlaceholder('导出口令').fill('letters');
  await press(primary, '下一步');
  await says(primary, '口令长度至少 8 位');
  await page.getByPlaceholder('导出口令').fill(PASSWORD);
  // The answer is laid ready before the press, because the press is what brings up the file
  // dialog.
  primary.answerDialogs(bundle);
  await press(primary, '下一步');
  await says(primary, `协同文件已导出：${bundle}`);
  await press(primary, '知道了');

  // Gives the replica one record of its own, so that the import has something to warn about. Node
  // 9 must be gone afterwards.
  await replica.page.evaluate(() =>
    api.nodeAdd({ id: 9, type: '1', address: '10.0.0.9:3008', remark: '旧' }),
  );
  await openSettings(replica);
  await press(replica, '导入协同文件');
  await replica.page.getByPlaceholder('导出口令').fill(PASSWORD);
  replica.answerDialogs(bundle);
  await press(replica, '选择文件');
  await says(replica, '导入将覆盖本机现有的 1 条节点记录（原有数据不可恢复）。是否继续？');
  await press(replica, '覆盖并导入');
  await says(replica, '导入完成（1 个节点），建议重启应用使模式完全生效');
  await says(replica, '多端协同 · 副本端模式');
  expect(await nodesOf(replica)).toEqual(['北京 10.0.0.1:3008']);

  // The primary publishes a change by itself, a few seconds later, and the replica's open page follows it.
  await replica.visit('/node/container');
  // Found by the old name and count, so the locator matches nothing once the page shows the new
  // name. The poll below waits for that zero.
  const picker = replica.page.locator('.el-select', { hasText: '北京 (1)' });
  await picker.waitFor();
  await page.evaluate(() => api.nodeUpdate({ id: 1, field: 'remark', value: '上海' }));
  await expect
    .poll(
      async () => {
        // Each round has the replica fetch at once, so the wait depends on the primary's upload
        // and not on the replica's own schedule.
        await replica.page.evaluate(() => api.syncTriggerNow());
        return picker.count();
      },
      { timeout: PATIENCE, interval: 500 },
    )
    .toBe(0);
  await replica.shows('上海 (1)');
  expect(await nodesOf(replica)).toEqual(['上海 10.0.0.1:3008']);
  await openSettings(replica);
  // The refusal is tested at the bridge itself, so it does not rest on a button being hidden or
  // disabled.
  await expect(
    replica.page.evaluate(() => api.nodeAdd({ id: 2, type: '1', address: '10.0.0.2:3008' })),
  ).rejects.toThrow('副本端模式下不支持此操作，请在主端执行');
});

test('a new authority waits for the word of the operator of the replica', async () => {
  // Publishes the new authority from the primary. The replica must hold it back until both
  // confirmations below are given.
  await primary.page.evaluate(async () => {
    await api.nodeRegenCA();
    await api.syncTriggerNow();
  });
  await press(replica, '立即同步');
  await press(replica, '确认 CA 变更');
  await press(replica, '确认应用');
  await says(replica, '已应用新数据');
  await replica.page.getByRole('button', { name: '确认 CA 变更' }).waitFor({ state: 'detached' });
});

test('a primary from a backup asks before it replaces newer data', { timeout: 120_000 }, async () => {
  const profile = mkdtempSync(join(tmpdir(), 'kivoran-'));
  // Copied before the next upload, so that the cloud moves ahead of the state in the copy.
  cpSync(primary.data, join(profile, 'kivoran', 'data'), { recursive: true });
  // It may be busy with an upload of its own.
  const upload = () => primary.page.evaluate(async () => (await api.syncTriggerNow()).result);
  await expect.poll(upload).toBeUndefined();
  const restored = await openApp({ profile });
  // Registered as soon as the app is open, so that a failing step still closes it. The profile is
  // removed only after the app has let go of it.
  onTestFinished(async () => {
    await restored.close();
    rmSync(profile, { recursive: true });
  });
  await says(restored, '云端有更新的数据，本机的自动上传已停止，请到设置中处理');
  // Overwriting has to go on from the number in the cloud: if that is 5, the restored primary must
  // publish 6.
  const { seq } = await primary.page.evaluate(async () => (await api.syncStatus()).primary);
  await openSettings(restored);
  await press(restored, '立即上传');
  await says(restored, `云端数据（seq=${seq}）比本机新`);
  await press(restored, '覆盖并上传');
  await says(restored, `上传成功（seq=${seq + 1}，1 个节点）`);

  // Replicas know neither a new login nor a new place.
  await restored.visit('/cloud/credential');
  await press(restored, '编辑');
  await restored.page.getByLabel('服务地址').fill(storage.config.url);
  await restored.page.getByLabel('用户名').fill(storage.config.username);
  await restored.page.getByLabel('密码').fill(storage.config.password);
  await press(restored, '保存配置');
  await says(restored, '多端协同正在使用该凭证：如果更换了存储或密码，请重新导出协同文件');
  await restored.visit('/system/settings');
  await press(restored, '关闭（保留云端）');
  await press(restored, '确定');
  await restored.choose('云存储凭证', '中转');
  await restored.page.getByLabel('云端对象路径').fill('kvr-sync/other.dat');
  await press(restored, '开启同步');
  await says(restored, '云端位置已改变：请重新导出协同文件，并在副本端重新导入');
});

test('leaving with deletion says when the storage refuses', async () => {
  // Stopped first, so that the deletion cannot read the cloud. The app must still end in
  // standalone mode. The final cleanup calls stop again, so it has to bear a second call.
  await storage.stop();
  await press(primary, '关闭并删除云端');
  await press(primary, '确定');
  await says(primary, /已退出多端协同，但云端数据未删除：读取云端失败/);
  await says(primary, '独立模式');
});
