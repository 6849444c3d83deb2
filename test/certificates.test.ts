/*
 * Exercises certificates in two places: the app's own center, with upload, self-signing and
 * issuance, and the cloud page, whose certificates live on an L2 peer. Local peers play the
 * certificate authority, the name server and the DNS providers, while `smallAuthority` makes the
 * pairs that are pasted. All tests share one app and run in order, as later ones use rows,
 * credentials and ids left by earlier ones. What the cloud page really sends is read from the
 * calls that L2 has recorded.
 */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { startIssuancePeers, type IssuancePeers } from './peers/acme/issuance';
import { DNS_CREDENTIALS } from './peers/dns/providers';
import { smallAuthority } from './peers/fleet/certificates';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let peers: IssuancePeers;
let authority: Awaited<ReturnType<typeof smallAuthority>>;

beforeAll(async () => {
  // The peers come first, because the app is started with their settings and their CA file.
  [peers, authority] = await Promise.all([startIssuancePeers(), smallAuthority()]);
  peers.nameServer.keepUp();
  app = await openApp({
    settings: peers.settings,
    env: { NODE_EXTRA_CA_CERTS: peers.caFile, NODE_OPTIONS: '--import ./test/shorten-pauses.mjs' },
  });
  page = app.page;
  fleet = fleetOf(page);
  // The order counts: the credential for 雨云 is the second, and is expected under id 2 when it is
  // pushed to L2.
  for (const credential of [DNS_CREDENTIALS.aliyun, DNS_CREDENTIALS.rainyun])
    await page.evaluate((given) => api.credentialCreate(given as never), credential);
  await page.evaluate(() => {
    // Copied text goes to the session storage, where `copied` can read it without the system's
    // clipboard. The replacement lives in the page and would not outlast a reload.
    navigator.clipboard.writeText = async (text) => void sessionStorage.setItem('copied', text);
  });
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
  await peers.stop();
});

const field = (name: string) => page.getByRole('textbox', { name });
const nameField = () => page.getByRole('dialog').getByRole('textbox', { name: '证书名称' });
const row = (text: string) => page.getByRole('row').filter({ hasText: text });
const inDialog = (title: string, button: string) =>
  app.dialog(title).getByRole('button', { name: button, exact: true });
const closed = () => page.getByRole('dialog').first().waitFor({ state: 'hidden' });
const copied = () => page.evaluate(() => sessionStorage.getItem('copied'));

/** Waits for the list to fade: the next one may have an option of the same name. */
async function choose(label: string, option: string) {
  await app.choose(label, option);
  await page.getByRole('option', { name: option }).waitFor({ state: 'hidden' });
}

async function closeDialog() {
  await page.getByRole('dialog').getByRole('button', { name: '关闭', exact: true }).click();
  await closed();
}

/**
 * Fills in a fresh pair for the host and returns it trimmed. The certificate is given stray
 * newlines on purpose, so a comparison with the returned text shows that they are removed.
 */
async function paste(host: string) {
  const pair = await authority.serverCertificate(host);
  await field('证书内容（PEM）').fill(`\n${pair.serverCert}\n`);
  await field('私钥内容（KEY）').fill(pair.serverKey);
  return { pem: pair.serverCert.trim(), key: pair.serverKey.trim() };
}

describe('the certificate center', () => {
  beforeAll(() => app.visit('/website/cert'));

  test('uploads, signs, finds, copies and deletes', async () => {
    await app.button('上传').click();
    await nameField().fill('商城');
    await paste('shop.test');
    // Spoils the key alone, so the refusal is about the key and not the certificate.
    await field('私钥内容（KEY）').fill('not a key');
    await inDialog('上传证书', '上传').click();
    await app.shows('key 格式不合法，缺少有效的私钥标记');
    // A new pair replaces both fields, and its key is what copying must yield further down.
    const { key } = await paste('shop.test');
    await inDialog('上传证书', '上传').click();
    await closed();

    await app.button('自签证书').click();
    await nameField().fill('内网');
    await field('域名 / IP').fill('*.例子.Test/path');
    await choose('有效期', '10 年');
    await app.button('生成').click();
    await app.shows('“*.例子.Test/path”不是有效的域名或地址');
    await field('域名 / IP').fill('https://*.例子.Test:8443/path');
    await app.button('生成').click();
    await row('内网').getByText('*.xn--fsqu00a.test', { exact: true }).waitFor();
    await closed();

    // Blanks and capitals do not matter, and the text is found in the domain, as the certificate's
    // name is 商城.
    await field('搜索').fill(' SHOP ');
    await row('内网').waitFor({ state: 'detached' });
    await app.button('查看').click();
    // The details are still loading under the mask, and the key is to be copied once they are
    // there.
    await app.dialog('证书详情').locator('.el-loading-mask').waitFor({ state: 'hidden' });
    await app.button('复制私钥').click();
    await expect.poll(copied).toBe(key);
    await closeDialog();

    await app.button('删除').click();
    await app.shows('确定要删除证书「商城」吗？此操作不可恢复！');
    await app.button('确定').click();
    await app.shows('暂无数据');
    await field('搜索').fill('');
    await row('内网').waitFor();
  });

  test('has a certificate issued automatically; another method forgets only credential and domain', async () => {
    await app.button('申请证书').click();
    await app.button('阿里云 自动申请').click();
    await app.button('下一步').click();
    await nameField().fill('自动');
    await choose('凭证', '阿里云');
    await choose('主域名', 'example.com');
    // Trimmed and joined with the main domain, this gives *.example.com.
    await field('主机记录').fill(' * ');
    await app.shows('*.example.com');

    await app.button('上一步').click();
    await app.button('雨云 自动申请').click();
    await app.button('下一步').click();
    // The credential and domain of the first method are gone, which also blocks the start button.
    // The name and the host record are not typed again, yet the row at the end shows 自动 with
    // *.example.org.
    await app.shows('(请填写)');
    expect(await app.button('开始申请').isDisabled()).toBe(true);
    await choose('凭证', '雨云');
    await choose('主域名', 'example.org');
    await app.button('开始申请').click();

    await app.closeMonitor({ whenDone: true });
    await row('自动').getByText('*.example.org').waitFor();
    // The record made for the challenge has been taken away again.
    expect(peers.zone.records).toEqual([]);
  });

  test('has a certificate issued by hand', async () => {
    await app.button('申请证书').click();
    await app.button('下一步').click();
    // Blanks count as nothing, so the complaint is about a missing value and not a malformed one.
    await field('主域名').fill('  ');
    await app.button('获取解析记录').click();
    await app.shows('缺少参数 domain');

    await nameField().fill('手动');
    await field('主域名').fill('example.com/shop');
    await app.button('获取解析记录').click();
    await app.shows('域名格式不正确');
    // A full address is accepted and its host put in lower case, whereas the path without a scheme
    // was refused just before.
    await field('主域名').fill('https://www.Example.com/');
    await app.button('获取解析记录').click();
    await app.shows('_acme-challenge.www.example.com');
    await app.button('复制').last().click();
    await app.shows('已复制');
    // The test does the operator's part with the value it has just copied. The host leaves out
    // example.com, with which the name on the screen ends.
    peers.zone.add({ host: '_acme-challenge.www', type: 'TXT', value: (await copied())! });
    await app.button('我已添加,开始验证').click();

    await app.closeMonitor({ whenDone: true });
    await row('手动').getByText('www.example.com').waitFor();
  });
});

describe('the cloud certificates', () => {
  let l2: FleetPeer;
  // The latest call to the path counts, so an assertion has to follow its own request before
  // another one is sent there.
  const sent = (path: string) => l2.calls.findLast((call) => call.path === path)?.body;

  beforeAll(async () => {
    await app.visit('/cluster/certs');
    await app.shows('需要配置 L2 辅助主控');
    // Leaves the page before L2 is started, so that the next visit enters it anew.
    await app.visit('/about');
    l2 = await fleet.startL2();
    l2.faults.set('/', { cut: true });
    await app.visit('/cluster/certs');
    await app.shows('L2 辅助主控不可达');
    l2.faults.clear();
    await app.button('重新检测').click();
    await app.shows('还没有证书');
  });
  // A test that fails halfway must not hand its faults on to the next.
  afterEach(() => l2.faults.clear());

  test('are pasted, imported and updated; a broken request keeps the form', async () => {
    await app.button('上传证书').click();
    await nameField().fill(' 托管 ');
    const { pem, key } = await paste('old.test');
    // The first attempt breaks off. The second click sends the form without anything being typed
    // again, and the recorded body proves that the values were kept.
    l2.faults.set('/cert/upload', { missing: true, cut: true });
    await app.button('上传').click();
    await page.getByText('请求 L2 失败: 连接中断').waitFor();
    l2.faults.clear();
    await app.button('上传').click();
    await row('托管').getByText('手动').waitFor();
    // The name and both texts arrive trimmed.
    expect(sent('/cert/upload')).toEqual({ name: '托管', cert_pem: pem, key_pem: key });
    await closed();

    const local = await page.evaluate(() =>
      api.certificateSelfSigned({ name: '本机', host: 'local.test', days: 90 }),
    );
    await app.button('上传证书').click();
    await page.getByRole('tab', { name: '从主控导入' }).click();
    expect(await app.button('导入到 L2').isDisabled()).toBe(true);
    await page.getByRole('button', { name: 'local.test' }).click();
    // The filter matches nothing and hides the chosen certificate, but the choice stands and is
    // what gets imported.
    await app.dialog('上传证书').getByRole('textbox').fill('nothing');
    await app.shows('暂无证书');
    await app.button('导入到 L2').click();
    await row('本机').waitFor();
    expect(sent('/cert/upload')).toEqual({ name: '本机', cert_pem: local.pem, key_pem: local.key });

    await row('托管').getByText('查看').click();
    await app.button('更新证书').click();
    const renewed = await paste('new.test');
    await app.button('更新').click();
    await app.dialog('证书详情').getByText('new.test', { exact: true }).waitFor();
    // An update names the certificate by its id and sends no name.
    expect(sent('/cert/upload')).toEqual({ id: 1, cert_pem: renewed.pem, key_pem: renewed.key });
    await closeDialog();
  });

  test("one certificate's detail never stands for another's", async () => {
    // Holds back the answer for certificate 1 while its dialog is closed and another certificate's
    // is opened. When the late answer arrives, it must not replace what is shown.
    const late = l2.faults.hold('/cert/1');
    await row('托管').getByText('查看').click();
    await late.reached;
    await closeDialog();
    await row('本机').getByText('查看').click();
    await app.button('复制私钥').waitFor();
    await late.release();
    // Gives the late answer time to take effect. Reading the dialog at once could pass before any
    // harm was visible.
    await app.settled();
    expect(await app.dialog('证书详情').innerText()).toContain('local.test');
    await closeDialog();

    // The opposite case: while the answer is pending, the dialog must show neither the previous
    // certificate's host nor the buttons that would act on it.
    const slow = l2.faults.hold('/cert/1');
    await row('托管').getByText('查看').click();
    await slow.reached;
    expect(await app.dialog('证书详情').innerText()).not.toMatch(/local\.test|复制|更新/);
    await slow.release();
    await closeDialog();
  });

  test('are applied for with a pushed credential, renewed by a switch and deleted', async () => {
    await app.button('申请证书').click();
    await choose('DNS 服务商', '腾讯云 DNSPod');
    await app.shows('没有可用的凭证，请先在「凭证管理」中添加对应类型的凭证。');
    await choose('DNS 服务商', '阿里云 DNS');
    await choose('API 凭证', '阿里云');
    await app.button('下一步').click();
    await nameField().fill('CDN');
    await choose('主域名', 'example.com');
    // Typed for the first provider and kept through the change to the second, as the name is: the
    // request at the end carries both, trimmed, as CDN and a.b.example.org.
    await field('主机记录').fill(' a.b ');

    await app.button('上一步').click();
    await choose('DNS 服务商', '雨云');
    await choose('API 凭证', '雨云');
    await app.button('下一步').click();
    await app.shows('(请填写)');
    await choose('主域名', 'example.org');
    await app.button('确认申请').click();
    await app.closeMonitor({ whenDone: true });
    // The credential reaches L2 under the same id that the application then refers to.
    expect(sent('/credential/save')).toMatchObject({ id: 2, provider: 'rainyun' });
    expect(sent('/cert/apply')).toEqual({ name: 'CDN', domains: ['a.b.example.org'], credential_id: 2 });

    const renewal = row('CDN').locator('.el-switch');
    // The switch's own element is hidden from the accessibility tree, so it has to be asked for
    // explicitly.
    const isOn = () => renewal.getByRole('switch', { includeHidden: true }).getAttribute('aria-checked');
    // CDN is the third certificate on L2, after 托管 and 本机. As the request is refused, the switch
    // must stay on.
    l2.faults.set('/cert/3', { refuse: '正在续期' });
    await renewal.click();
    await app.shows('正在续期');
    expect(await isOn()).toBe('true');
    l2.faults.clear();
    await renewal.click();
    await app.shows('已关闭自动续期');
    expect(await isOn()).toBe('false');

    await row('CDN').getByText('删除').click();
    await app.button('确定').click();
    await row('CDN').waitFor({ state: 'detached' });

    // A list that cannot be fetched is shown as a failure, and the old rows do not stay behind as
    // if they were current.
    l2.faults.set('/cert/list', { missing: true });
    await app.button('刷新').click();
    await app.shows('获取列表失败');
    expect(await row('托管').count()).toBe(0);
  });
});
