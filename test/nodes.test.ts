/*
 * Takes nodes through the list page: adding, editing, installing, removing over SSH and updating.
 * The app, the peers, a host for the install script and a temporary folder are shared, and the
 * tests depend on their order: the node started for the install test is the one the removal test
 * uses, with the search text that keeps it in view. Commands made by the page are run in a real
 * shell and judged by the files they leave.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import { startScriptHost } from './peers/script-host';
import { startSshd } from './peers/sshd';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let scripts: Awaited<ReturnType<typeof startScriptHost>>;
const folder = mkdtempSync(join(tmpdir(), 'kivoran-nodes-'));

beforeAll(async () => {
  // Started first, because the app is opened with its address as a setting.
  scripts = await startScriptHost();
  app = await openApp({ settings: { installScriptOrigin: scripts.origin } });
  page = app.page;
  fleet = fleetOf(page);
  await app.visit('/node/list');
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
  await scripts.stop();
  rmSync(folder, { recursive: true });
});

const row = (remark: string) => page.getByRole('row').filter({ hasText: remark });
const remarks = () => page.locator('.el-table__row td:nth-child(3)').allTextContents();
const press = (remark: string, name: string) => row(remark).getByRole('button', { name }).click();
const closed = (name: string) => app.dialog(name).waitFor({ state: 'hidden' });

test('a node is added, found, changed and deleted', async () => {
  await app.button('添加节点').first().click();
  const form = app.dialog('添加节点');
  // Typing adds to what the field already holds, so it is emptied first.
  await form.getByLabel('节点ID').clear();
  await form.getByLabel('节点ID').pressSequentially('192.0.2.10');
  await form.getByLabel('端口').fill('192.0.2.10');
  await page.keyboard.press('Enter');
  for (const reason of ['节点ID必须为数字', '端口必须为数字']) await app.shows(reason);
  await form.getByLabel('节点ID').fill('-5');
  await form.getByLabel('端口').fill('70000');
  // Eleven characters, one more than allowed.
  await form.getByLabel('备注').fill('十一个字的备注实在太长');
  await page.keyboard.press('Enter');
  for (const reason of ['必须为正整数', '请输入IP或域名', '备注长度不能超过10个字符'])
    await app.shows(reason);
  await form.getByLabel('节点ID').fill('312');
  // The blanks around the address are dropped, as the address shown later proves. The port is
  // still 70000 from the previous attempt and is now the one thing refused.
  await form.getByLabel('被控地址').fill(' 10.0.0.5 ');
  await form.getByLabel('备注').fill('ABC 网关');
  await page.keyboard.press('Enter');
  await app.shows('端口必须是 1-65535');
  await form.getByLabel('端口').fill('3008');
  await page.keyboard.press('Enter');
  await app.shows('节点添加成功');
  await closed('添加节点');

  await page.evaluate(async () => {
    // Added through the api and not the form, to fill three pages quickly. Odd IDs get type 1 and
    // even ones type 2.
    for (let id = 1; id <= 45; id++)
      await api.nodeAdd({ id, type: id % 2 ? '1' : '2', address: `10.0.1.${id}:3008`, remark: `业务 ${id}` });
  });
  await app.button('刷新').click();
  await app.shows('共 46 条数据');
  await page.locator('.el-pager').getByText('3').click();
  // 45 nodes and the one from the form make 46: two pages of 20 and a last one of 6.
  await expect.poll(remarks).toHaveLength(6);
  const search = page.getByPlaceholder('搜索备注或IP地址...');
  await search.fill(' abc ');
  await expect.poll(remarks).toEqual(['ABC 网关']);
  // "12" is in the remark and address of node 12, but for the gateway it is found in the ID alone,
  // 312.
  await search.fill('12');
  await expect.poll(remarks).toEqual(['业务 12', 'ABC 网关']);
  expect(await row('业务 12').getByRole('button', { name: '工具箱' }).count()).toBe(0);

  await row('ABC 网关').getByText('***').waitFor();
  await press('ABC 网关', '显示地址');
  await row('ABC 网关').getByText('10.0.0.5:3008').waitFor();
  // Showing one node's address must leave the others masked.
  await row('业务 12').getByText('***').waitFor();

  await press('ABC 网关', '设置');
  const settings = app.dialog('节点设置');
  const save = settings.getByRole('button', { name: '保存' });
  expect(await save.first().isDisabled()).toBe(true);
  // Just the host is replaced; the port, 3008, has to survive the save.
  await settings.getByPlaceholder(/^IP或域名/).fill('node.example');
  await save.first().click();
  await app.shows('保存成功');
  await expect.poll(() => save.first().isDisabled()).toBe(true);
  await row('ABC 网关').getByText('node.example:3008').waitFor();
  await page.keyboard.press('Escape');
  await closed('节点设置');

  await press('ABC 网关', '删除');
  // Escape counts as a no: the row is still there for the second attempt.
  await page.keyboard.press('Escape');
  await app.dialog('删除确认').waitFor({ state: 'hidden' });
  await press('ABC 网关', '删除');
  await app.button('确定').click();
  await app.shows('节点删除成功');
  await expect.poll(remarks).toEqual(['业务 12']);
  await search.fill('');
});

/** What the operator would paste into a shell of the node. */
async function installCommand(remark: string, directory: string): Promise<string> {
  await press(remark, '安装');
  await page.getByText('自定义安装目录').click();
  await page.getByLabel('安装目录', { exact: true }).fill(directory);
  await app.button('生成证书').click();
  // Opened to read the command, which is not run here. The inner dialog must be gone before the
  // second Escape, which is meant for the one beneath it.
  await app.button('SSH 执行').click();
  const command = await app.dialog('SSH 远程安装').getByLabel('执行命令').inputValue();
  await page.keyboard.press('Escape');
  await closed('SSH 远程安装');
  await page.keyboard.press('Escape');
  await app.dialog(`节点管理 - ${remark}`).waitFor({ state: 'hidden' });
  return command;
}

/** Not the synchronous form: the script host lives in this process. */
async function run(command: string, ...args: string[]) {
  // Makes curl accept the certificate of the script host.
  const child = spawn(command, args, { env: { ...process.env, CURL_CA_BUNDLE: scripts.caFile } });
  // Both outputs are read while waiting for the end; a child whose pipe is full would otherwise
  // stop and not exit.
  const [stdout, stderr, [status]] = await Promise.all([
    text(child.stdout),
    text(child.stderr),
    once(child, 'close') as Promise<[number]>,
  ]);
  return { stdout, stderr, status };
}

test('the install command hands the node what it needs, and fails when nothing was installed', async () => {
  await fleet.startNode(500, { remark: '待安装' });
  await app.button('刷新').click();
  await page.getByPlaceholder('搜索备注或IP地址...').fill('待安装');
  // Unquoted, this path would be split at the blanks and cut at the semicolon, and the folder
  // would not hold exactly this one entry.
  const directory = join(folder, 'my agent; touch broken');
  const command = await installCommand('待安装', directory);

  expect(await run('bash', '-c', command)).toMatchObject({ status: 0, stderr: '' });
  expect(readdirSync(folder)).toEqual(['my agent; touch broken']);
  const installed = (name: string) => join(directory, name);
  const { address } = (await page.evaluate(() => api.nodeGet(500)))!;
  expect(readFileSync(installed('options'), 'utf8')).toBe(`${address.split(':')[1]} y\n`);
  // The certificate must chain to the delivered authority, serve for a TLS server and be valid for
  // the node's IP.
  const verified = await run(
    'openssl',
    ...['verify', '-CAfile', installed('ca.pem'), '-purpose', 'sslserver', '-verify_ip', '127.0.0.1'],
    installed('cert.pem'),
  );
  expect(verified).toMatchObject({ status: 0, stderr: '' });
  // The public key in the certificate equals the one derived from the private key, so the two
  // files belong together.
  expect((await run('openssl', 'x509', '-in', installed('cert.pem'), '-noout', '-pubkey')).stdout).toBe(
    (await run('openssl', 'pkey', '-in', installed('key.pem'), '-pubout')).stdout,
  );

  // Removed so that its absence at the end proves that the failing runs have installed nothing.
  rmSync(directory, { recursive: true });
  scripts.redirect('http://127.0.0.1/install.sh');
  expect((await run('bash', '-c', command)).status).toBe(1);
  expect((await run('bash', '-c', command.replace('/v3/node/', '/v3/gone/'))).status).toBe(1);
  expect(existsSync(directory)).toBe(false);
});

test('a removal over SSH is told to need root', async () => {
  // The login is an ordinary user, as "id" prints 1000, and "sudo" fails, so there is no way to
  // root.
  const server = await startSshd({ programs: { id: 'echo 1000', sudo: 'exit 1' } });
  try {
    await press('待安装', '安装');
    await page.getByRole('tab', { name: '卸载' }).click();
    await app.button('SSH 远程执行').click();
    const dialog = app.dialog('SSH 远程卸载');
    await dialog.getByText('密钥', { exact: true }).click();
    await dialog.getByLabel('主机地址').fill(`127.0.0.1:${server.config.port}`);
    await dialog.getByLabel('用户名').fill(server.config.username);
    // The port typed behind the host has moved into its own field.
    expect(await dialog.getByLabel('端口').inputValue()).toBe(String(server.config.port));
    const buffer = Buffer.from(server.config.privateKey);
    await dialog.locator('input[type=file]').setInputFiles({ name: 'id', mimeType: '', buffer });
    await dialog.getByText('id', { exact: true }).waitFor();
    await button(dialog, '执行').click();
    const reason = app.dialog('任务进度').getByText(/：需要 root 权限/);
    await reason.first().waitFor();
    await app.closeMonitor();
    await page.keyboard.press('Escape');
  } finally {
    await server.stop();
  }
});

test('a running agent updates itself, and tells its version even after a slower one was asked', async () => {
  const slow = await fleet.startNode(501, { remark: '慢节点' });
  await fleet.startNode(502, { type: '2', remark: '探针' });
  slow.answer('GET /version', () => ({ version: '1.0.0' }));
  // Keeps the slow node's version pending while its dialog is closed and opened for another node.
  // The late "1.0.0" must not appear there.
  const late = slow.faults.hold('/version');
  await page.getByPlaceholder('搜索备注或IP地址...').fill('');
  await app.button('刷新').click();
  // Finds nodes 501 and 502 by ID, as their remarks do not contain it.
  await page.getByPlaceholder('搜索备注或IP地址...').fill('50');

  const about = app.dialog('程序版本详情');
  await press('慢节点', '版本详情');
  await page.keyboard.press('Escape');
  await closed('程序版本详情');
  await press('探针', '版本详情');
  await about.getByText('2.4.1').waitFor();
  await about.getByText(/^获取失败：尚未设置 versionServiceOrigin/).waitFor();
  await late.release();
  // The absence is checked after the late reply has had time to be handled; sooner, it would prove
  // nothing.
  await app.settled();
  expect(await about.getByText('1.0.0').count()).toBe(0);
  await page.keyboard.press('Escape');

  await press('探针', '安装');
  await page.getByRole('tab', { name: '在线更新' }).click();
  await page.getByText('当前版本：2.4.1').waitFor();
  await app.button('生成证书').click();
  await app.button('开始更新').click();
  const monitor = app.dialog('任务进度');
  await monitor.getByText('在线更新').waitFor();
  await monitor.getByText('已完成').waitFor();
});
