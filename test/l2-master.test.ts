/*
 * Takes one L2 master from its first configuration and installation through updates, keys, mail,
 * alerts and credentials to the removal of its settings. The tests build on each other: the first
 * runs the install command into `folder` and starts `master` with the certificates found there,
 * and the later ones talk to that peer with the settings left by those before. So none of the
 * later tests can run alone or in another order. They check the page and also the requests that
 * the peers have recorded, and use faults to refuse or delay an answer.
 */
import { execFile } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { DNS_CREDENTIALS } from './peers/dns/providers';
import { fleetOf } from './peers/fleet/in-application';
import { reportWithKey } from './peers/fleet/l2-master';
import { startPeer, type FleetPeer } from './peers/fleet/peer';
import { freePort } from './peers/port';
import { startScriptHost } from './peers/script-host';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let scripts: Awaited<ReturnType<typeof startScriptHost>>;
/** Installed by the first test. */
let master: FleetPeer;
const folder = mkdtempSync(join(tmpdir(), 'kivoran-l2-host-'));

beforeAll(async () => {
  scripts = await startScriptHost();
  // The install commands that the page shows then fetch their script from the local host.
  app = await openApp({ settings: { installScriptOrigin: scripts.origin } });
  page = app.page;
  fleet = fleetOf(page);
});
afterAll(async () => {
  // `master` is still undefined if the first test failed before it started the peer.
  await Promise.all([fleet.stop(), master?.stop(), scripts.stop()]);
  await app.close();
  rmSync(folder, { recursive: true });
});

/**
 * The exact match matters for short texts: `row('1')` must not find a row because of a 1 within an
 * address or a port.
 */
const row = (text: string) => page.getByRole('row').filter({ has: page.getByText(text, { exact: true }) });
/**
 * The body of the latest matching call, or undefined before there is one, so that a poll can wait
 * for it.
 */
const bodySent = (peer: FleetPeer, method: string, path: string) =>
  peer.calls.findLast((call) => call.method === method && call.path === path)?.body;
const online = () => page.getByText('在线 2.4.1').waitFor();

/**
 * The search is limited to the main area. The locator that comes back is looked up anew at each
 * use, so tests go on using it after the dialog was closed and opened again.
 */
async function open(name: string, title: string): Promise<Locator> {
  await button(page.getByRole('main'), name).click();
  await app.dialog(title).waitFor();
  return app.dialog(title);
}

/**
 * Waits until the dialog is gone, so that the next `open` cannot take the one that is fading out
 * for its own.
 */
async function close(dialog: Locator) {
  await button(dialog, '关闭此对话框').click();
  await dialog.waitFor({ state: 'hidden' });
}

async function confirm(title = '提示', answer = '确定') {
  await button(app.dialog(title), answer).click();
  await app.dialog(title).waitFor({ state: 'hidden' });
}

async function changeSetting(label: string, value: string | number) {
  const settings = await open('设置', '编辑 L2 配置');
  await settings.getByLabel(label).fill(String(value));
  await button(settings, '保存').click();
  // The dialog closes only after a save that was accepted, so this also shows that the value was
  // valid.
  await settings.waitFor({ state: 'hidden' });
}

test('from no settings to an L2 master that is online with the certificate of the install command', async () => {
  // Goes into the settings now and is where the peer listens later. Until then the console has to
  // say that the master is offline.
  const port = await freePort();
  await app.visit('/cluster/l2-deploy');
  await app.button('前往配置 L2').click();
  await app.shows('首次使用引导');

  const settings = await open('设置', '初始化 L2 配置');
  await button(settings, '保存').click();
  await app.shows('请输入 host');
  await settings.getByLabel('服务地址').fill('a/b');
  await button(settings, '保存').click();
  await app.shows('保存失败: “a/b”不是有效的域名或地址');
  await settings.getByLabel('服务地址').fill('127.0.0.1:443');
  await settings.getByLabel('主控连接端口').fill(String(port));
  await button(settings, '保存').click();
  await page.getByText(/^保存失败: host 不能包含/).waitFor();
  await settings.getByLabel('服务地址').fill('https://127.0.0.1/');
  await button(settings, '保存').click();
  await app.shows('离线');

  const install = await open('安装', 'L2 安装管理');
  await app.shows('无法连接 L2（未部署或离线），请使用下方安装命令。');
  expect(await button(install, '复制命令').isDisabled()).toBe(true);
  // There is no command to copy before this, as the command carries the certificate.
  await button(install, '生成证书').click();
  await install.getByText('开放防火墙').click();
  // The first of these buttons belongs to the installation, the last to the removal. Their dialogs
  // show the command as text, so it can be read and run here.
  await button(install, 'SSH 执行').first().click();
  const command = await app.dialog('SSH 远程安装').getByLabel('执行命令').inputValue();
  await close(app.dialog('SSH 远程安装'));
  await button(install, 'SSH 执行').last().click();
  const removal = await app.dialog('SSH 远程卸载').getByLabel('执行命令').inputValue();
  await close(app.dialog('SSH 远程卸载'));
  await close(install);

  const run = async (command: string, INSTALL_DIR: string) => {
    // `CURL_CA_BUNDLE` makes curl accept the certificate of the local script host, and
    // `INSTALL_DIR` keeps the script inside a temporary folder.
    const env = { ...process.env, CURL_CA_BUNDLE: scripts.caFile, INSTALL_DIR };
    const shell = promisify(execFile)('bash', ['-c', command], { env });
    // A command that reads its input meets the end of it instead of waiting for ever.
    shell.child.stdin!.end();
    // Rejects if the command exits with anything but 0, which fails the test.
    await shell;
  };
  // The removal gets a folder of its own, since the certificates in `folder` are needed to the end
  // of the file.
  const removed = mkdtempSync(join(tmpdir(), 'kivoran-removed-'));
  await run(removal, removed);
  expect(existsSync(removed)).toBe(false);
  await run(command, folder);
  const installed = (name: string) => readFileSync(join(folder, name), 'utf8');
  expect([installed('options'), installed('agent-port')]).toEqual([`${port} n\n`, '19655\n']);
  // The peer uses the very files that the command wrote. Coming online therefore proves that the
  // console accepts the certificates it had put into the command.
  master = await startPeer(
    'l2',
    { serverCert: installed('cert.pem'), serverKey: installed('key.pem'), caCert: installed('ca.pem') },
    { port },
  );
  await app.button('刷新').click();
  await online();
  await app.shows('暂无密钥');
});

test('the online update sends the held certificate, which outlasts another port but not another host', async () => {
  await changeSetting('节点接入端口', 19700);
  const install = await open('安装', 'L2 安装管理');
  await install.getByText('19700').waitFor();
  // Answers as a master that lacks this route. The page has to point to the install command
  // instead of reporting a plain failure.
  master.faults.set('/update', { missing: true });
  await button(install, '开始更新').click();
  await app.shows('当前 L2 版本不支持在线更新，请使用下方安装命令手动更新');
  master.faults.clear();
  await button(install, '开始更新').click();
  await app.dialog('任务进度').getByText('在线更新').waitFor();
  await app.closeMonitor();
  // Compared with the files on disk: the update must send the same certificate as the
  // installation, although the node port has changed since.
  const encoded = (name: string) => readFileSync(join(folder, name), 'base64');
  expect(bodySent(master, 'POST', '/update')).toEqual({
    certPemB64: encoded('cert.pem'),
    certKeyB64: encoded('key.pem'),
    caPemB64: encoded('ca.pem'),
  });
  await close(install);

  await changeSetting('服务地址', 'localhost');
  await open('安装', 'L2 安装管理');
  await install.getByText('未生成').waitFor();
  expect(await button(install, '复制命令').isDisabled()).toBe(true);
  await close(install);
  // Back to the address of the running master, which the following tests need.
  await changeSetting('服务地址', '127.0.0.1');
  await online();
});

test('nodes ticked under different filters get their keys in one task', async () => {
  const general = await fleet.startNode(1, { remark: '通用' });
  const host = await fleet.startNode(2, { type: '4', remark: '宿主机' });
  const spared = await fleet.startNode(3, { remark: '不下发' });
  const tick = (remark: string) => row(remark).locator('.el-checkbox').click();
  await app.visit('/cluster/l2-deploy');
  await tick('不下发');
  await app.choose('节点类型', '虚拟化节点');
  // The ticked node is hidden by the filter at this moment; clearing must drop it too, or the
  // button below would stay enabled.
  await app.button('清空选择').click();
  expect(await app.button('下发 L2 配置').isDisabled()).toBe(true);
  await tick('宿主机');
  await app.choose('节点类型', '通用被控');
  await tick('通用');
  await app.button('刷新').click();
  // One node was ticked under each filter, and the count holds both after a refresh.
  await app.shows('已选择 2 个节点');

  // Holds back the answer of one node, so that the first task is still running when the second is
  // asked for and refused.
  const slowNode = host.faults.hold('/l2/config');
  await app.button('下发 L2 配置').click();
  await confirm('批量下发确认', '确认下发');
  await app.button('下发中...').waitFor();
  await app.closeMonitor();
  await app.button('下发 L2 配置').click();
  await confirm('批量下发确认', '确认下发');
  await page.getByText(/^下发失败: 已有批量下发任务进行中/).waitFor();
  await slowNode.release();

  // 19700 is the node port set in the previous test. The key differs for each node and is not
  // known beforehand.
  const link = { host: '127.0.0.1', port: 19700, agent_key: expect.any(String) };
  await expect.poll(() => bodySent(general, 'PUT', '/l2/config')).toEqual({ ...link, node_id: '1' });
  expect(bodySent(host, 'PUT', '/l2/config')).toEqual({ ...link, node_id: '2' });
  // This node was ticked for a while, yet it must not have received a single request.
  expect(spared.calls).toEqual([]);
});

test('a key shows its address on request, and a revoked one stops working', async () => {
  // The console has no node with this id, so its key is listed as one of a deleted node. The slash
  // also tests that the id survives being sent in a deletion.
  const issue = { method: 'POST', path: '/key/generate', body: { node_id: 'old/7' } };
  const { key } = (await page.evaluate((request) => api.l2Http(request), issue)).body as { key: string };
  await app.visit('/cluster/l2');
  await expect.poll(() => row('old/7').innerText()).toMatch(/已删除\s+未绑定\s+从未/);
  await expect.poll(() => row('1').innerText()).toMatch(/存在\s+\*{4}/);
  await button(row('1'), '显示地址').click();
  await button(row('1'), '详情').click();
  const detail = app.dialog('Agent 详情');
  await detail.getByText('203.0.113.2').waitFor();
  await button(detail, '删除密钥').click();
  // Declined, so the key of node 1 stays and is looked for at the end.
  await confirm('提示', '取消');
  await detail.waitFor({ state: 'hidden' });

  master.faults.set('/key', { refuse: '数据库忙' });
  await button(row('old/7'), '删除').click();
  await confirm();
  await app.shows('删除失败: 数据库忙');
  // A refused deletion leaves the key working. The same call returns false once the deletion has
  // gone through.
  expect(reportWithKey('old/7', key)).toBe(true);
  master.faults.clear();
  await button(row('old/7'), '删除').click();
  await confirm();
  // What remains are the keys that nodes 1 and 2 got in the previous test.
  await app.shows('共 2 条数据');
  expect(reportWithKey('old/7', key)).toBe(false);
  // The address was shown on request and stays shown after the list has changed.
  await row('1').getByText('203.0.113.2').waitFor();
});

test('the mail account is saved, tested and cleared, and a refusal keeps what was typed', async () => {
  const drawer = await open('告警通知', '告警通知');
  const card = drawer.getByRole('group', { name: 'SMTP 发件设置' });
  await button(card, '保存').click();
  await app.shows('SMTP 主机、端口、发件邮箱不能为空');
  await card.getByLabel('SMTP 主机').fill('smtp.例子.测试');
  await card.getByLabel('用户名').fill('noreply');
  await card.getByLabel('密码').fill('授权码');
  await card.getByLabel('发件邮箱').fill('noreply');
  await button(card, '保存').click();
  await app.shows('发件邮箱格式无效');
  await card.getByLabel('发件邮箱').fill(' noreply@example.com ');
  await button(card, '保存').click();
  await app.shows('已配置 noreply@example.com');
  // The host is sent in its ASCII form and the sender without its spaces. Port 465 was never
  // typed; it comes from the form.
  expect(bodySent(master, 'PUT', '/alert/smtp')).toEqual({
    host: 'smtp.xn--fsqu00a.xn--0zwm56d',
    port: 465,
    username: 'noreply',
    password: '授权码',
    from: 'noreply@example.com',
    use_tls: true,
  });
  await button(card, '发送测试邮件').click();
  await app.shows('测试邮件已加入发送队列');
  await close(drawer);

  // A new page knows the sender alone, and must not wipe the login.
  await app.visit('/cluster/l2');
  await open('告警通知', '告警通知');
  await card.getByText('已配置 noreply@example.com').waitFor();
  await card.getByLabel('发件邮箱').fill('ops@example.com');
  const host = card.getByLabel('SMTP 主机');
  // A port typed behind the host is moved to the port field, but only when typing is over. Were
  // `:5` split off at the events below, `87` would end up in the host instead of completing 587.
  await host.fill('smtp.example.com:5');
  // So does the browser when another program comes to the front.
  for (const event of ['change', 'blur']) await host.dispatchEvent(event);
  await host.pressSequentially('87');
  await button(card, '保存').click();
  // Cancelling must send nothing, so the card still names the old sender.
  await button(app.dialog('提示'), '取消').click();
  expect(await card.getByLabel('端口').inputValue()).toBe('587');
  expect(await card.getByText('已配置 noreply@example.com').count()).toBe(1);
  // Without a host in the form the test mail can still be sent, as the master has a saved account.
  await card.getByLabel('SMTP 主机').fill('');
  await button(card, '发送测试邮件').click();
  await expect.poll(() => master.calls.filter(({ path }) => path === '/alert/test')).toHaveLength(2);
  // The latest save is still the first one, with its login.
  expect(bodySent(master, 'PUT', '/alert/smtp')).toMatchObject({ username: 'noreply' });

  await button(card, '清除配置').click();
  await confirm();
  await card.getByText('未配置').waitFor();
  expect(await card.getByLabel('密码').inputValue()).toBe('');
  await close(drawer);
});

test('the alert policy is saved whole, and never over one that could not be read', async () => {
  const drawer = await open('告警通知', '告警通知');
  const card = drawer.getByRole('group', { name: '告警策略' });
  await card.locator('.el-switch').first().click();
  await button(card, '+ 添加').click();
  await card.getByLabel('输入邮箱').fill(' ops@example.com ');
  await page.keyboard.press('Enter');
  await card.getByLabel('内存阈值').fill('75');
  // An emptied limit is not sent as empty or 0: the master receives 50.
  await card.getByLabel('每日上限').fill('');
  await button(card, '保存').click();
  await app.shows('告警策略已保存');
  expect(bodySent(master, 'PUT', '/alert/config')).toMatchObject({
    enabled: true,
    recipients: ['ops@example.com'],
    daily_limit: 50,
    rules: { resource_high: { enabled: true, cpu: 90, memory: 75, disk: 90 } },
  });

  await card.getByLabel('内存阈值').fill('70');
  const saving = master.faults.hold('/alert/config');
  await button(card, '保存').click();
  // The save has arrived but has no answer yet. The click on close that follows must not take the
  // drawer away, as the test goes on typing in it.
  await saving.reached;
  await button(drawer, '关闭此对话框').click();
  await saving.release();
  master.faults.clear();
  await expect.poll(() => card.locator('.is-loading').count()).toBe(0);
  // Never saved: after the drawer is opened again the field has to show the 70 that the master
  // holds.
  await card.getByLabel('内存阈值').fill('5');
  await close(drawer);

  // Saving is locked while the policy is being read and also after that has failed. Otherwise the
  // values of the form would replace a policy that nobody has seen.
  const read = master.faults.hold('/alert/config', { missing: true });
  await open('告警通知', '告警通知');
  expect(await button(card, '保存').isDisabled()).toBe(true);
  await read.release();
  await app.shows('读取告警策略失败: HTTP 404');
  expect(await button(card, '保存').isDisabled()).toBe(true);
  master.faults.clear();
  await button(card, '重试').click();
  await card.getByText('ops@example.com').waitFor();
  expect(await card.getByLabel('内存阈值').inputValue()).toBe('70');
  await close(drawer);
});

test('a pushed credential is listed and deleted', async () => {
  await page.evaluate(
    async (credential) => {
      await api.credentialCreate(credential);
      // Pushes by id, which is 1 because no test before this one has made a credential.
      await api.credentialPushToL2(1);
    },
    { ...DNS_CREDENTIALS.tencent, name: '主域名' },
  );
  const drawer = await open('凭证', 'L2 凭证');
  await row('主域名').getByText('腾讯云').waitFor();
  await button(row('主域名'), '删除').click();
  await confirm('删除确认');
  await app.shows('暂无凭证（申请证书或配置 DNS 时会自动推送）');
  await close(drawer);
});

test('nothing of the former L2 master is shown under another address', async () => {
  const drawer = await open('告警通知', '告警通知');
  await drawer.getByLabel('密码').fill('授权码');
  await close(drawer);
  // Keeps an answer of the former master on its way while the address changes. When it arrives
  // late, its keys must not fill the list of the new one.
  const formerKeys = master.faults.hold('/key/list');
  await app.button('刷新').click();
  await formerKeys.reached;

  // Nothing listens on the new port, so any row in the table could only come from the former
  // master.
  await changeSetting('主控连接端口', await freePort());
  await app.shows('离线');
  await app.button('重试').waitFor();
  await formerKeys.release();
  await app.settled();
  expect(await page.locator('.el-table__row').count()).toBe(0);
  await open('告警通知', '告警通知');
  // The password was typed for the former master and never saved, so it must not be offered to
  // another.
  expect(await drawer.getByLabel('密码').inputValue()).toBe('');
  await close(drawer);

  await button(await open('设置', '编辑 L2 配置'), '清除配置').click();
  await confirm();
  await app.shows('首次使用引导');
  expect(await page.evaluate(() => api.l2GetConfig())).toEqual({ configured: false });
});
