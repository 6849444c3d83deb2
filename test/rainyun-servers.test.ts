import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { DNS_CREDENTIALS, startDnsProviders, type DnsProviders } from './peers/dns/providers';
import { NAT_SERVER } from './peers/rainyun-servers';

let providers: DnsProviders;
let account: DnsProviders['rainyunServers'];
let app: App;
let page: Page;

beforeAll(async () => {
  providers = await startDnsProviders();
  account = providers.rainyunServers;
  const settings = { ...providers.settings, rainyunConsoleUrl: 'https://127.0.0.1:1/' };
  app = await openApp({ settings, env: { NODE_EXTRA_CA_CERTS: providers.caFile } });
  page = app.page;
  const wrongKey = { ...DNS_CREDENTIALS.rainyun, name: '过期账号', config: { apiKey: 'old' } };
  for (const credential of [DNS_CREDENTIALS.rainyun, wrongKey])
    await page.evaluate((given) => api.credentialCreate(given), credential);
  await page.route('https://console.rainyun.com/*', (route) =>
    route.fulfill({ contentType: 'text/html', body: `login ${route.request().url().split('/').at(-1)}` }),
  );
});
beforeEach(() => {
  account.servers.length = 0;
  account.calls.length = 0;
  providers.faults.clear();
});
afterAll(() => Promise.all([app.close(), providers.stop()]));

const card = (name: string) => page.getByRole('article', { name, exact: true });
const names = () => page.locator('article b').allInnerTexts();

async function close(title: string) {
  await button(app.dialog(title).locator('footer'), '关闭').click();
  await app.dialog(title).waitFor({ state: 'hidden' });
}

test('servers are paged and searched, and none stays under another credential', async () => {
  for (let count = 1; count <= 21; count++) account.add({ Tag: count === 2 ? '官网' : '' });
  await app.visit('/cloud/rainyun-servers');
  await app.shows('请先选择雨云凭证');
  await app.choose('请选择雨云凭证', '雨云');
  await app.shows('共 21 条数据');
  await page.locator('.el-pager').getByText('2').click();
  await expect.poll(names).toEqual(['host-21']);

  await app.choose('搜索类型', '标签');
  await page.getByPlaceholder('输入标签').fill(' 官网 ');
  await page.keyboard.press('Enter');
  await expect.poll(names).toEqual(['官网']);
  expect(await card('官网').innerText()).toContain('203.0.xxx.xxx');
  await button(card('官网'), '显示公网IP').click();
  await app.shows('203.0.113.2');

  const late = providers.faults.hold('/rcs/list');
  await app.button('搜索').click();
  await late.reached;
  providers.faults.clear();
  await app.choose('请选择雨云凭证', '过期账号');
  await page.locator('.failed', { hasText: '密钥无效' }).waitFor();
  await late.release();
  await app.settled();
  expect(await names()).toEqual([]);
  expect(await page.getByPlaceholder('输入标签').inputValue()).toBe('');
});

test('a server is stopped and tagged, and shows its forwarded ports', async () => {
  const other = account.add({ EIPList: [{ Type: 'IPv6', IP: '2001:db8::1' }] });
  const server = account.add(NAT_SERVER);
  await app.visit('/cloud/rainyun-servers?credentialId=1');
  await button(card('host-2'), '管理').click();
  await app.shows('198.51.100.7:40022');
  await page.getByText('备用地址').click();
  await app.shows('spare.example.net:40022');

  expect(await app.button('开机').isDisabled()).toBe(true);
  await app.button('重启').click();
  await button(app.dialog('重启确认'), '取消').click();
  await app.button('关机').click();
  await button(app.dialog('关机确认'), '确定').click();
  await app.shows('关机指令已发送');
  await card('host-2').getByText('已停止').waitFor();
  expect(account.calls.filter((call) => call.startsWith('POST'))).toEqual(['POST /product/rcs/1002/stop']);

  const tag = page.getByPlaceholder('输入标签（用于标识服务器用途）');
  providers.faults.set('/rcs/tag', { cut: true });
  await tag.fill(' 游戏服 ');
  await app.button('保存').click();
  await page.getByText('请求雨云失败: 连接中断').waitFor();
  expect(await tag.inputValue()).toBe(' 游戏服 ');
  providers.faults.clear();
  await app.button('保存').click();
  await card('游戏服').waitFor();
  expect([other.Tag, server.Tag]).toEqual(['', '游戏服']);

  await close('服务器管理');
  await button(card('host-1'), '管理').click();
  await app.shows('2001:db8::1');
  expect(await tag.inputValue()).toBe('');
  await app.button('前往雨云').click();
  await app.window(/#\/?browser/);
  await close('服务器管理');
});

test('a console shows the link of its own server, however late that of another arrives', async () => {
  account.add({ consoleUrl: 'https://console.rainyun.com/first' });
  account.add({ consoleUrl: 'https://console.rainyun.com/second' });
  account.add({ consoleUrl: 'https://console.rainyun.com/third', OsName: 'windows2022' });
  await app.visit('/cloud/rainyun-servers?credentialId=1');
  const late = providers.faults.hold('/rcs/vnc');
  await button(card('host-1'), 'VNC').click();
  await late.reached;
  await close('VNC 终端 · host-1');

  providers.faults.set('/rcs/vnc', { refuse: '控制台繁忙' });
  await button(card('host-2'), 'VNC').click();
  await app.shows('控制台繁忙');
  providers.faults.clear();
  await app.button('重试').click();
  const screen = page.frameLocator('iframe').locator('body');
  await screen.getByText('login second').waitFor();
  await late.release();
  await app.settled();
  expect(await page.locator('iframe').getAttribute('src')).toMatch(/second$/);
  expect(account.calls.filter((call) => call.includes('/1001/vnc'))).toHaveLength(1);
  expect(await screen.evaluate(() => 'api' in globalThis)).toBe(false);

  account.calls.length = 0;
  await app.button('刷新控制台').click();
  await page.locator('iframe').waitFor({ state: 'detached' });
  await screen.getByText('login second').waitFor();
  expect(account.calls).toEqual([]);
  await close('VNC 终端 · host-2');
  expect(await page.locator('iframe').count()).toBe(0);

  await button(card('host-3'), 'VNC').click();
  await screen.getByText('login third').waitFor();
  await close('VNC 终端 · host-3');
});
