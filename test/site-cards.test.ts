import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { loadIntoCaddy } from './peers/fleet/caddy-config';
import { smallAuthority } from './peers/fleet/certificates';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';
import type { PeerSite } from './peers/fleet/site-store';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let authority: Awaited<ReturnType<typeof smallAuthority>>;
const peers = {} as Record<'node' | 'l2', FleetPeer>;

beforeAll(async () => {
  [app, authority] = await Promise.all([openApp(), smallAuthority()]);
  page = app.page;
  fleet = fleetOf(page);
  peers.node = await fleet.startNode(1);
});
afterEach(() => Object.values(peers).forEach((peer) => peer.faults.clear()));
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const card = (title: string) => page.getByRole('group', { name: title });
const sheet = () => page.getByRole('dialog');
const textIn = (place: Locator, text: string) => place.getByText(text, { exact: true });
const number = (name: string) => page.getByRole('spinbutton', { name, exact: true });
const flip = (name: string) => page.locator('.el-switch', { has: page.getByLabel(name) }).click();
const closed = () => sheet().waitFor({ state: 'hidden' });
const saves = (peer: FleetPeer, { id }: PeerSite) =>
  peer.calls.filter(({ method, path }) => method === 'PUT' && path === `/caddy/sites/${id}`);

/** A fault that is set any earlier would hit the editor's read after a save. */
async function readAgain(peer: FleetPeer, { id }: PeerSite) {
  const methods = () =>
    peer.calls.filter(({ path }) => path === `/caddy/sites/${id}`).map(({ method }) => method);
  await expect.poll(() => methods().slice(-2)).toEqual(['PUT', 'GET']);
}

let sitesMade = 0;
function addSite(kind: 'node' | 'l2', fields: Partial<PeerSite> = {}) {
  return peers[kind].sites.add({ domains: `["site${++sitesMade}.test"]`, ...fields });
}

async function openSite(kind: 'node' | 'l2', fields?: Partial<PeerSite>) {
  const site = addSite(kind, fields);
  await app.visit(
    kind === 'node'
      ? `/website/site/edit?nodeId=1&siteId=${site.id}`
      : `/cluster/site/edit?siteId=${site.id}`,
  );
  await card('URL 黑名单').waitFor();
  return site;
}

async function addTag(place: Locator, text: string) {
  await button(place, '+ 添加').click();
  await place.locator('.tags input').fill(text);
  await page.keyboard.press('Enter');
}

async function submit(name = '保存') {
  await button(sheet(), name).click();
  await closed();
}

async function closeSheet() {
  await sheet().getByRole('button', { name: '关闭此对话框' }).click();
  await closed();
}

async function pemPair(host: string) {
  const { serverCert, serverKey } = await authority.serverCertificate(host);
  return { cert_pem: serverCert, key_pem: serverKey };
}

const CUSTOM_HTTPS = { https_enabled: true, https_auto: false, port: 443 };

describe("a node's HTTPS card", () => {
  const ssl = () => card('SSL / HTTPS');

  test('goes through its three modes, and keeps what a refusal did not store', async () => {
    const site = await openSite('node', { domains: '["*.site.test"]' });
    await flip('启用 HTTPS');
    await app.shows('Caddy 自动管理 80 + 443');
    await ssl().getByText('泛域名 *.site.test 的证书只能通过 DNS 验证申请').waitFor();
    expect(await number('监听端口').isDisabled()).toBe(true);
    await readAgain(peers.node, site);

    const refusal = peers.node.faults.hold(`/caddy/sites/${site.id}`, { refuse: '', status: 409 });
    await flip('自动维护证书');
    await app.shows('未配置证书');
    await refusal.release();
    await app.shows('与已有站点冲突（域名+端口+协议重复）');
    await app.button('L2 证书').waitFor({ state: 'detached' });
    peers.node.faults.clear();

    await flip('自动维护证书');
    await ssl().getByText('使用 80 端口不是标准配置').waitFor();
    await number('监听端口').fill('');
    await button(ssl(), '保存').click();
    await app.shows('请输入数值');
    await number('监听端口').fill('8443');
    await button(ssl(), '保存').click();
    await expect.poll(() => site.port).toBe(8443);
    expect(saves(peers.node, site).map(({ body }) => body)).toEqual([
      { field: 'https_enabled', value: true },
      { field: 'https_auto', value: false },
      { field: 'https_auto', value: false },
      { field: 'port', value: 8443 },
    ]);
  });

  test('shows the port that the node made of a saved one', async () => {
    const site = await openSite('node');
    peers.node.answer(`PUT /caddy/sites/${site.id}`, () => good());
    await number('监听端口').fill('443');
    await ssl().getByText('后端会自动修正为 80 端口').waitFor();
    await button(ssl(), '保存').click();
    await expect.poll(() => number('监听端口').inputValue()).toBe('80');
  });

  test('installs a pasted certificate and one of the store', async () => {
    const [pasted, stored] = await Promise.all([pemPair('pasted.test'), pemPair('stored.test')]);
    const record = await page.evaluate(
      ({ cert_pem, key_pem }) => api.certificateCreate({ name: '商城', pem: cert_pem, key: key_pem }),
      stored,
    );
    await openSite('node', { ...CUSTOM_HTTPS, domains: '["pasted.test","www.pasted.test"]' });
    const installed = () => peers.node.calls.findLast(({ method }) => method === 'PUT')!.body;

    await app.button('上传证书内容').click();
    await page.getByLabel('证书内容 (PEM)').fill(`\n${pasted.cert_pem}\n`);
    await page.getByLabel('私钥内容 (PEM)').fill(stored.key_pem);
    await button(sheet(), '上传').click();
    await app.shows('私钥与证书不匹配');
    await page.getByLabel('私钥内容 (PEM)').fill(pasted.key_pem);
    await submit('上传');
    expect(installed()).toEqual({ cert_pem: pasted.cert_pem.trim(), key_pem: pasted.key_pem.trim() });
    await textIn(ssl(), '1 天').waitFor();
    await app.shows('证书不包含 www.pasted.test，访问时浏览器会提示不安全');
    await app.button('让配置生效').waitFor();

    await app.button('选择主控证书').click();
    expect(await app.button('使用该证书').isDisabled()).toBe(true);
    await sheet().getByText(record.expiresAt).click();
    await submit('使用该证书');
    expect(installed()).toEqual({ cert_pem: record.pem, key_pem: record.key });
    await app.button('详情').click();
    await textIn(sheet(), 'stored.test').waitFor();
    await closeSheet();
  });

  test('sends the operator to the L2 master while there is none', async () => {
    await openSite('node', CUSTOM_HTTPS);
    await app.button('L2 证书').click();
    await app.button('前往配置 L2').click();
    await page.waitForURL(/#\/cluster\/l2$/);
    await closed();
    expect(peers.node.calls.map(({ path }) => path)).not.toContain('/l2/config');
  });
});

describe('with an L2 master', () => {
  beforeAll(async () => {
    peers.l2 = await fleet.startL2();
    const body = { name: '云端', ...(await pemPair('cloud.test')) };
    await page.evaluate((body) => api.l2Http({ method: 'POST', path: '/cert/upload', body }), body);
  });

  test('a node without a link gets one, and its site a certificate that can be unbound', async () => {
    await openSite('node', CUSTOM_HTTPS);
    peers.l2.faults.set('/version', { refuse: '正在维护', status: 503 });
    peers.node.faults.set('/l2/config', { refuse: '磁盘已满' });
    await app.button('L2 证书').click();
    await app.shows('L2 主控不可达');
    peers.l2.faults.clear();
    await app.button('重新检测').click();

    await app.shows('读取被控 L2 配置失败: 磁盘已满');
    expect(await app.button('下发 L2 配置').count()).toBe(0);
    peers.node.faults.clear();
    await app.button('重试').click();
    await app.button('下发 L2 配置').click();
    await textIn(sheet(), `127.0.0.1:${peers.l2.port}`).waitFor();

    await textIn(sheet(), '云端').click();
    await sheet().getByPlaceholder('搜索证书名称').fill('Test Root');
    await app.shows('暂无证书');
    await app.button('绑定此证书').click();
    await app.shows('当前绑定');
    await closeSheet();
    await textIn(card('SSL / HTTPS'), 'L2 同步').waitFor();
    await app.button('详情').click();
    await sheet().getByRole('row', { name: '证书来源 L2 同步 #1' }).waitFor();
    await closeSheet();

    await page.evaluate(() =>
      api.transportHttp(1, { method: 'PATCH', path: '/l2/config', body: { enabled: false } }),
    );
    await app.button('L2 证书').click();
    await app.shows('已暂停');
    await app.button('解除绑定').click();
    expect(await app.button('绑定此证书').count()).toBe(0);
    await app.button('解除').click();
    await app.button('解除绑定').waitFor({ state: 'detached' });
    await textIn(card('SSL / HTTPS'), 'L2 同步').waitFor({ state: 'detached' });
  });

  test('a node that knows its L2 master by another address gets a certificate only after a question', async () => {
    const site = await openSite('node', CUSTOM_HTTPS);
    const link = { host: 'other.test', port: 9443, enabled: true };
    await page.evaluate((body) => api.transportHttp(1, { method: 'PUT', path: '/l2/config', body }), link);
    const binds = () =>
      peers.node.calls.filter(({ method, path }) => method === 'POST' && path.includes('l2-cert'));
    const before = binds().length;
    await app.button('L2 证书').click();
    await app.shows(`节点的 L2 地址是 other.test:9443，主控的是 127.0.0.1:${peers.l2.port}`);
    await textIn(sheet(), '云端').click();
    await app.button('绑定此证书').click();
    await button(app.dialog('确认绑定证书'), '取消').click();
    expect(binds()).toHaveLength(before);
    await app.button('绑定此证书').click();
    await button(app.dialog('确认绑定证书'), '绑定').click();
    await app.shows('当前绑定');
    expect(binds().at(-1)?.path).toBe(`/caddy/sites/${site.id}/l2-cert`);
  });

  test("an edge site takes one of the L2 master's certificates by its id", async () => {
    const site = await openSite('l2', { domains: '["cloud.test","www.cloud.test"]' });
    await flip('启用 HTTPS');
    await readAgain(peers.l2, site);
    await app.shows('未配置证书');
    await app.button('选择证书').click();
    await textIn(sheet(), '云端').click();
    peers.l2.faults.set(`/caddy/sites/${site.id}`, { refuse: '' });
    await app.button('使用该证书').click();
    await app.shows('关联失败');
    peers.l2.faults.clear();
    await submit('使用该证书');
    await app.shows('证书已关联');
    await app.shows('证书不包含 www.cloud.test，访问时浏览器会提示不安全');
    expect(site).toMatchObject({ https_enabled: true, cert_id: 1 });
    await app.button('详情').click();
    await sheet().getByRole('row', { name: '证书名称 云端' }).waitFor();
  });

  describe.each([
    ['node', 4000, '适中'],
    ['l2', 2000, '自定义'],
  ] as const)('the cards of a site on the %s', (kind, defaultRate, defaultLabel) => {
    test('what is typed during a save stays, also when the site cannot be read after it', async () => {
      const site = await openSite(kind, { domains: '["old.test"]' });
      const domains = card('绑定域名');
      const tags = () => domains.locator('.el-tag.is-closable').allInnerTexts();
      await addTag(domains, 'saved.test');
      const held = peers[kind].faults.hold(`/caddy/sites/${site.id}`);
      await button(domains, '保存').click();
      await held.reached;
      await addTag(domains, 'typed.test');
      peers[kind].faults.set(`/caddy/sites/${site.id}`, { refuse: '正在维护' });
      await held.release();
      await app.shows('正在维护');
      expect(site.domains).toBe('["old.test","saved.test"]');
      expect(await tags()).toEqual(['old.test', 'saved.test', 'typed.test']);

      peers[kind].faults.clear();
      await app.button('刷新').click();
      await app.settled();
      expect(await tags()).toEqual(['old.test', 'saved.test', 'typed.test']);
      await button(domains, '保存').click();
      await expect.poll(() => site.domains).toBe('["old.test","saved.test","typed.test"]');
    });

    test('a blacklist entry survives the save of redirects, but not the choice of another site', async () => {
      const other = addSite(kind);
      const site = await openSite(kind, { redirects: '[null,{"path":"/old"}]' });
      const blacklist = card('URL 黑名单');
      await addTag(blacklist, ' ^/admin/.* ');

      await button(card('重定向规则'), '编辑').click();
      await app.button('+ 添加规则').click();
      const url = `https://example.com/${'a'.repeat(21)}`;
      await sheet().getByLabel('匹配路径').last().fill(' /blog/*');
      await page.keyboard.press('Enter');
      await sheet().getByLabel('目标 URL').last().fill(url);
      await page.keyboard.press('Enter');
      await sheet().locator('.el-select').last().click();
      await page.getByRole('option', { name: '307' }).click();
      await submit();
      expect(site.redirects).toBe(`[{"path":" /blog/*","url":"${url}","code":307}]`);
      await app.shows(`${url.slice(0, 40)}...`);

      await button(blacklist, '保存').click();
      await expect.poll(() => site.blacklist).toBe('["^/admin/.*"]');
      await readAgain(peers[kind], site);
      await blacklist.getByRole('button', { name: '保存', disabled: true }).waitFor();
      await addTag(blacklist, 'unsaved');
      await app.choose('请选择站点', `#${other.id} `);
      await app.shows('暂无重定向规则');
      expect(await blacklist.locator('.el-tag').count()).toBe(0);
    });

    test('routes are refused without a port, and stay as typed while the server refuses them', async () => {
      const site = await openSite(kind, {
        routes: '[{"path":"/gone"},{"path":"/api/*","backend":"app:81"}]',
      });
      await button(card('反向代理与路由'), '编辑').click();
      await sheet().getByRole('button', { name: '/api/*' }).click();
      await textIn(sheet(), '多后端负载均衡').click();
      await addTag(sheet(), 'http://app:82');
      await app.button('高级设置').click();
      await sheet().getByPlaceholder('间隔').fill('30s');

      await app.button('+ 添加路由').click();
      await sheet().getByLabel('后端主机').fill('::1');
      await number('后端端口').fill('');
      await sheet().getByRole('button', { name: '[::1]' }).click();
      await button(sheet(), '删除').first().click();
      await button(sheet(), '保存').click();
      await app.shows('请输入数值');
      expect(saves(peers[kind], site)).toEqual([]);
      await number('后端端口').fill('3000');

      const refusal = peers[kind].faults.hold(`/caddy/sites/${site.id}`, { refuse: '后端无效' });
      await button(sheet(), '保存').click();
      await refusal.reached;
      await page.keyboard.press('Escape');
      await refusal.release();
      await app.shows('后端无效');
      peers[kind].faults.clear();
      await submit();
      expect(JSON.parse(site.routes)).toEqual([
        {
          path: '/api/*',
          backend: '',
          backends: ['http://app:81', 'http://app:82'],
          policy: 'round_robin',
          health: { interval: '30s' },
        },
        { path: '/', backend: 'http://[::1]:3000', backends: [], policy: '' },
      ]);
      await textIn(card('反向代理与路由'), '负载均衡 (2 个后端)').waitFor();
    });

    test('what is pasted for back ends and addresses can be applied', async () => {
      const { sites } = peers[kind];
      const site = await openSite(kind, {
        routes: '[{"path":"/old","backend":"http://app:443/v1"}]',
        enabled: false,
      });
      await button(card('反向代理与路由'), '编辑').click();
      await app.button('+ 添加路由').click();
      await app.shows('只匹配首页，全站请填 /*');
      await sheet().getByLabel('匹配路径').fill('/*');
      const host = sheet().getByLabel('后端主机');
      await host.fill('http://127.0.0.1:3000/api');
      await button(sheet(), '保存').click();
      await app.shows('“http://127.0.0.1:3000/api”带有路径，后端只能填写协议、主机和端口');
      await host.fill('http://127.0.0.1/');
      await textIn(sheet(), 'https').click();
      await submit();
      expect(JSON.parse(site.routes)).toEqual([
        { path: '/old', backend: 'http://app:443/v1' },
        { path: '/*', backend: 'https://127.0.0.1:443', backends: [], policy: '' },
      ]);

      await button(card('全局配置'), '编辑').click();
      await button(sheet(), '+ 添加').last().click();
      await page.keyboard.type('1.1.1.1,2.2.2.2');
      await button(sheet(), '保存').click();
      await expect.poll(() => sites.config.ip_blacklist).toEqual(['1.1.1.1', '2.2.2.2']);
      loadIntoCaddy(sites);
      if (kind === 'l2') return closed();
      // It reads the saved settings again, and cannot be closed before that.
      await expect.poll(() => button(sheet(), '保存').isEnabled()).toBe(true);
      await closeSheet();
    });

    test('the rate limit starts from its default, and a custom one is whole and in range', async () => {
      const site = await openSite(kind, { rate_limit: '{broken' });
      const limits = card('CC 防护 / 限流');
      await button(limits, '编辑').click();
      await flip('启用 CC 防护');
      await submit();
      expect(JSON.parse(site.rate_limit)).toMatchObject({ enabled: true, site: defaultRate });
      await textIn(limits, defaultLabel).waitFor();
      await textIn(limits, 'QPS > 1000 时触发').waitFor();

      await button(limits, '编辑').click();
      for (const preset of ['宽松', '自定义']) {
        await app.choose('选择方案', preset);
        await page.getByRole('option', { name: preset }).waitFor({ state: 'hidden' });
      }
      await flip('启用 PoW 防护');
      await number('单 IP QPS').fill('');
      await button(sheet(), '保存').click();
      await app.shows('请输入数值');
      await number('单 IP QPS').fill('7.2');
      await number('站点 QPS').fill('999999');
      await page.keyboard.press('Enter');
      await closed();
      expect(JSON.parse(site.rate_limit)).toMatchObject({
        site: 100_000,
        ip: 7,
        pow_trigger: 5,
        pow_unverified_limit: 1,
      });
    });
  });
});
