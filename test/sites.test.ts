/*
 * Drives the website pages in one browser page and checks both what the page shows and what the
 * peers behind it have recorded. The parameterised block runs the same tests twice, against the
 * first node and then against the edge, and the tests after it go on from there. App, page and
 * peers are shared and their sites are not reset, so order matters: the site created in the first
 * test of the block is edited, applied and deleted by later ones, and settings saved there are
 * expected near the end. A test run alone would lack that state.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let first: FleetPeer;
let second: FleetPeer;
let master: FleetPeer;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  first = await fleet.startNode(1, { remark: '甲' });
  second = await fleet.startNode(2, { remark: '乙' });
  master = await fleet.startL2();
  // On these two peers old.test becomes site 1, and the site that a test creates later becomes
  // site 2. The second node's site 1 is other.test, so the same id means different sites on
  // different nodes.
  for (const peer of [first, master]) peer.sites.add({ domains: '["old.test"]' });
  second.sites.add({ domains: '["other.test"]' });
});
// Runs after a failed test too, so that a refusal or a held request does not leak into the next
// one. Sites and recorded calls stay as they are.
afterEach(() => [first, second, master].forEach((peer) => peer.faults.clear()));
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const card = (name: string) => page.getByRole('group', { name, exact: true });
/**
 * A text filter matches any part of the row and ignores case, so the text passed has to be
 * specific enough for the rows then on the page.
 */
const row = (text: string) => page.locator('.el-table__row', { hasText: text });
/**
 * Finds the visible switch by the labelled input inside it. Clicks go to this wrapper, while the
 * checked state is read from the input itself.
 */
const toggle = (name: string) => page.locator('.el-switch', { has: page.getByLabel(name, { exact: true }) });
const tagsIn = (place: Locator) => place.locator('.el-tag.is-closable').allInnerTexts();
/**
 * Undefined when the peer has had no such call, which is why callers use optional chaining.
 */
const lastCall = (peer: FleetPeer, method: string) => peer.calls.findLast((call) => call.method === method);
const notice = () => page.getByText('当前有未生效的配置变更');

/**
 * The text goes to whatever has the focus, so this relies on the click putting the focus into the
 * new tag's input. Enter then turns the text into a tag, which is not saved yet.
 */
async function addTag(place: Locator, text: string) {
  await button(place, '+ 添加').last().click();
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

// peerOf is a function because this table is built while the tests are being collected, before
// beforeAll has assigned any peer. A plain reference would be undefined here.
describe.each([
  { place: 'on a node', list: '/website/site', peerOf: () => first, clash: '域名+端口+协议重复' },
  { place: 'at the edge', list: '/cluster/site', peerOf: () => master, clash: '域名重复' },
])('$place', ({ list, peerOf, clash }) => {
  test('a new site is listed, found, and waits to be applied', async () => {
    await app.visit(list);
    await row('old.test').waitFor();
    // count() does not wait, so the row has to be there first. Otherwise zero could just mean that
    // the page had not loaded.
    expect(await notice().count()).toBe(0);

    await app.button('创建站点').click();
    const dialog = app.dialog('创建站点');
    await dialog.getByText('反向代理').click();
    await button(dialog, '创建').click();
    await app.shows('请输入站点域名');
    await app.shows('请输入回源地址');
    // One string mixes a scheme, capitals, a trailing slash, a line break and a full-width comma.
    // The request below must carry just two names from it, shop.test and the second one in its
    // ASCII form.
    await dialog.getByLabel('站点域名').pressSequentially('https://Shop.test/ \n例子.测试，');
    const origin = dialog.getByLabel('回源地址');
    const port = dialog.getByLabel('回源端口');
    await dialog.getByText('HTTPS').click();
    expect(await port.inputValue()).toBe('443');
    await port.fill('3000');
    await origin.fill('http://172.17.0.2/');
    await origin.blur();
    expect(await port.inputValue()).toBe('3000');
    // Leaving the field cuts a pasted address down to its host. An IPv6 host keeps its brackets,
    // and the brackets in the query must not be taken for those of a host.
    for (const host of ['10.0.0.5', '[2001:db8::1]']) {
      await origin.fill(`http://${host}:8080/cart?ids[]=1`);
      await origin.blur();
      expect(await origin.inputValue()).toBe(host);
    }
    await origin.fill(' 例子.测试:8080 ');
    await button(dialog, '创建').click();
    await row('shop.test').waitFor();
    await notice().waitFor();
    // The scheme is http although HTTPS was picked above, because the addresses pasted afterwards
    // began with http. The domains travel as a JSON string inside the body, the backend as a plain
    // object.
    expect(lastCall(peerOf(), 'POST')?.body).toEqual({
      domains: '["shop.test","xn--fsqu00a.xn--0zwm56d"]',
      backend: { scheme: 'http', host: 'xn--fsqu00a.xn--0zwm56d', port: 8080 },
    });

    // A leading space and capitals must not matter. That old.test disappears proves the filter
    // worked, since shop.test was listed already.
    await page.getByPlaceholder('搜索域名...').fill(' SHOP');
    await row('old.test').waitFor({ state: 'hidden' });
  });

  test('an edit survives a refusal and the save of another field, but not a change of site', async () => {
    await button(row('shop.test'), '编辑').click();
    const domains = card('绑定域名');
    // Becomes old.test, which site 1 already has, so the save is refused while the tag stays in
    // the form as an unsaved draft.
    await addTag(domains, 'OLD.test:8080');
    expect(page.url()).not.toContain('siteId');
    await button(domains, '保存').click();
    await app.shows(`与已有站点冲突（${clash}）`);

    // The new year on the status card tells that the site has been read again.
    peerOf().sites.known(2).created_at = '2020-06-15T00:00:00Z';
    // This switch saves at once, without a button, and the site is then read again. That read must
    // not wipe the draft: the third tag, old.test, is still expected below.
    await toggle('SPA 模式').click();
    await card('站点状态').getByText('2020/').waitFor();
    expect(await tagsIn(domains)).toEqual(['shop.test', 'xn--fsqu00a.xn--0zwm56d', 'old.test']);

    // Moving to another site has to drop the draft. Were it kept, the save below would write names
    // of site 2 into site 1.
    await app.choose('请选择站点', '#1 old.test');
    await expect.poll(() => tagsIn(domains)).toEqual(['old.test']);
    await addTag(domains, 'new.test');
    await button(domains, '保存').click();
    await expect.poll(() => peerOf().sites.known(1).domains).toBe('["old.test","new.test"]');
    await domains.getByRole('button', { name: '保存', disabled: true }).waitFor();
    // Site 2 took the switch, which was saved by itself, but not the refused domain.
    expect(peerOf().sites.known(2)).toMatchObject({ spa: true, domains: expect.not.stringContaining('old') });
    // The next test's fault would hit a read that is still to come.
    await expect
      .poll(() => peerOf().calls.findLast(({ path }) => path === '/caddy/sites/1')?.method)
      .toBe('GET');
  });

  test('a refused switch flips back, and the assistant gets the site', async () => {
    // Holding the request keeps the page in the moment between click and answer. The switch
    // already reads off then, and only the released refusal turns it back on.
    const held = peerOf().faults.hold('/caddy/sites/1', { refuse: '正在维护' });
    await toggle('启用状态').click();
    expect(await page.getByLabel('启用状态', { exact: true }).isChecked()).toBe(false);
    await held.release();
    await app.shows('正在维护');
    expect(await page.getByLabel('启用状态', { exact: true }).isChecked()).toBe(true);

    await app.button('问 AI').click();
    // This click doubles as a check: the button to remove the page context has to be there, so the
    // site must have been attached.
    await app.button('移除页面上下文').click();
    await app.button('关闭 AI 助手').click();
  });

  test('global settings are saved only from what this opening has read', async () => {
    const dialog = page.getByRole('dialog', { name: '全局配置' });
    await button(card('全局配置'), '编辑').click();
    await addTag(dialog, '10.9.9.9');
    await dialog.locator('.el-dialog__headerbtn').click();
    await dialog.waitFor({ state: 'hidden' });

    const held = peerOf().faults.hold('/caddy/config');
    await button(card('全局配置'), '编辑').click();
    // Waits until the peer has the read, so that the disabled button is observed while the
    // settings are still unknown to the dialog.
    await held.reached;
    expect(await button(dialog, '保存').isDisabled()).toBe(true);
    await held.release();
    await addTag(dialog, '10.0.0.0/8');
    await dialog.getByLabel('日志保留份数').fill('');
    await button(dialog, '保存').click();
    // An empty number is turned down with different words at the edge and on a node.
    await app.shows(peerOf() === master ? '请输入数值' : '日志保留天数必须为 1-100');
    await dialog.getByLabel('日志保留份数').fill('30');
    await button(dialog, '保存').click();
    await card('全局配置').getByText('30 份').waitFor();
    expect(peerOf().sites.config).toMatchObject({ ip_blacklist: ['10.0.0.0/8'], log: { roll_keep: 30 } });
    // On a node the dialog stays open after saving and has to be closed by hand. At the edge it
    // closes by itself.
    if (peerOf() === first) await dialog.locator('.el-dialog__headerbtn').click();
    await dialog.waitFor({ state: 'hidden' });
  });

  test('"刷新" also reads the list of sites that could not be read', async () => {
    // Marks where the log stands, so that reads of the same path by earlier tests do not satisfy
    // the poll below.
    const before = peerOf().calls.length;
    peerOf().faults.set('/caddy/sites', { refuse: '正在维护' });
    await app.visit(`${list}/edit${peerOf() === first ? '?nodeId=1' : ''}`);
    await expect
      .poll(() =>
        peerOf()
          .calls.slice(before)
          .map(({ path }) => path),
      )
      .toContain('/caddy/sites');
    // The fault has to stay until the page has taken in the refusal. Cleared sooner, a read still
    // under way could succeed, and the refresh would prove nothing.
    await app.settled();
    peerOf().faults.clear();
    await app.button('刷新').click();
    await app.choose('请选择站点', '#1 old.test');
    await card('全局配置').getByText('30 份').waitFor();
  });

  test('applying takes the notice away', async () => {
    await app.button('让配置生效').dblclick();
    await button(app.dialog('确认应用配置'), '确定').click();
    // A node applies as a task that is followed in the monitor, while the edge reports with a
    // message.
    await (peerOf() === first ? app.closeMonitor({ whenDone: true }) : app.shows('配置已生效'));
    await notice().waitFor({ state: 'hidden' });
    // The peer counts changes and notes how far they were applied. Equal numbers mean that nothing
    // is left waiting.
    expect(peerOf().sites.applied).toBe(peerOf().sites.changes);
  });

  test('deleting the only site of the last page leads to the page before', async () => {
    const { sites, root } = peerOf();
    const shop = sites.known(2);
    sites.remove(2);
    // Adds 19 sites, three of them with domains that are not a list of names. With old.test and
    // shop.test that makes 21, and shop.test, added last, stands alone on page 2.
    for (const domains of ['{}', '[null]', 'broken', ...Array<string>(16).fill('[]')]) sites.add({ domains });
    sites.add(shop);
    await app.visit(list);
    await page.getByLabel('第 2 页').click();
    await button(row('shop.test'), '删除').click();
    if (peerOf() === first) await page.getByText('同时删除站点目录').click();
    await app.button('确认删除').click();
    await app.shows(peerOf() === first ? '站点及目录已删除' : '站点已删除');
    // No click leads here: with page 2 gone, the list has to show page 1 by itself.
    await row('old.test').waitFor();
    await notice().waitFor();
    expect(sites.all()).toHaveLength(20);
    expect(existsSync(join(root, 'caddy/website/2'))).toBe(false);
  });
});

// Starts on the edge list that the last run of the block left open. The versions build on the
// apply made there: this one raises the edge to v3, and a node still at v2 is marked as lagging.
test('the edge list shows the raised version and the nodes that lag behind it', async () => {
  await app.button('让配置生效').click();
  await button(app.dialog('确认应用配置'), '确定').click();
  await app.shows('Caddyfile v3');
  await app.button('节点同步').click();
  await row('磁盘空间不足').waitFor();
  expect(await app.dialog('节点同步状态').locator('.el-text--warning').allInnerTexts()).toEqual(['v2']);
  await page.keyboard.press('Escape');
});

test('an edge site takes its content from an archive or from an address', async () => {
  // 2 + 300,000 bytes divided by 1024 give the 292.97 KB expected below. Random content makes the
  // byte-for-byte comparison sensitive to any damage on the way.
  const archive = Buffer.concat([Buffer.from('PK'), randomBytes(300_000)]);
  writeFileSync(join(app.profile, 'site.zip'), archive);
  // Has to come before the upload button is pressed, because the answer must be ready when the
  // file dialog opens.
  app.answerDialogs(join(app.profile, 'site.zip'));
  await button(row('old.test'), '编辑').click();
  const content = card('静态内容');
  await button(content, '上传内容').click();
  await app.closeMonitor({ whenDone: true });
  await content.getByText('v1', { exact: true }).waitFor();
  await app.shows('292.97 KB / 500 MB');
  expect(master.sites.contents.get(1)?.equals(archive)).toBe(true);

  await content.getByText('外部 URL').click();
  await content.getByRole('textbox').fill('ftp://files.test/site.zip');
  await button(content, '保存').click();
  await app.shows('URL 必须以 http:// 或 https:// 开头');
  await content.getByRole('textbox').fill(' https://files.test/site.zip ');
  await button(content, '保存').click();
  await app.shows('外部 URL 已保存');
  expect(master.sites.known(1).content_url).toBe('https://files.test/site.zip');
  await button(content, '清除并切回上传模式').click();
  await button(content, '上传内容').waitFor();
  expect(master.sites.known(1).content_url).toBe('');

  // Changed on the peer behind the page's back, so that only a refresh can bring the address form
  // up.
  master.sites.known(1).content_url = 'https://files.test/site.zip';
  await app.button('刷新').click();
  await button(content, '保存').waitFor();
  await content.getByText('上传 ZIP').click();
  await button(content, '清除外部 URL').click();
  await content.getByText('上传的 ZIP 不会生效').waitFor({ state: 'detached' });
  expect(master.sites.known(1).content_url).toBe('');
});

test('Caddy stops and starts, and its tag follows', async () => {
  await app.visit('/website/site');
  await app.button('Caddy : 2.10.2').click();
  const dialog = app.dialog('Caddy 容器状态');
  await button(dialog, '停止').click();
  await app.shows('Caddy : 已停止');
  await button(dialog, '启动').click();
  await app.shows('Caddy : 2.10.2');

  await button(dialog, '停止').click();
  // Makes the next start fail. The container then shows exit code 1 and the tag must stay at
  // stopped, not return to the version.
  first.sites.isPortTaken = true;
  await button(dialog, '启动').click();
  await dialog.getByRole('row', { name: '退出码 1' }).waitFor();
  await app.shows('Caddy : 已停止');
  // Freed again here, since a later test opens the dialog through the tag that shows the running
  // version.
  first.sites.isPortTaken = false;
  await button(dialog, '启动').click();
  await app.shows('Caddy : 2.10.2');
  await dialog.locator('.el-dialog__headerbtn').click();
});

test('the address opens its own node, and nothing of that node shows under the next', async () => {
  await app.visit('/website/site/edit?nodeId=2&siteId=1');
  await expect.poll(() => tagsIn(card('绑定域名'))).toEqual(['other.test']);

  const held = second.faults.hold('/caddy/sites/1');
  await app.button('刷新').click();
  await held.reached;
  // From here on the first node must not be asked for site 1. It has a site with that id, so a
  // leftover siteId would quietly open the wrong one.
  const callsBefore = first.calls.length;
  await app.pickNode('甲');
  await held.release();
  // Gives the late answer of the second node time to reach the page before it is checked that no
  // site is chosen.
  await app.settled();
  await app.shows('请选择要编辑的站点');
  expect(first.calls.slice(callsBefore).map(({ path }) => path)).not.toContain('/caddy/sites/1');

  await app.visit('/website/site');
  // The notice has to be seen on the first node, or its absence after the switch would mean
  // nothing.
  await notice().waitFor();
  second.faults.set('/', { refuse: '节点故障' });
  await app.pickNode('乙');
  await app.shows('节点故障');
  await app.shows('Caddy : 未知');
  expect([await notice().count(), await row('old.test').count()]).toEqual([0, 0]);
});

test('the summary of the global settings follows a change made from the toolbar', async () => {
  await app.visit('/website/site/edit?nodeId=1&siteId=1');
  // The 30 was saved by the block's settings test. Seeing it first shows that the card is updated
  // in place when 31 is saved from the other dialog.
  await card('全局配置').getByText('30 份').waitFor();
  await app.button('Caddy : 2.10.2').click();
  await button(app.dialog('Caddy 容器状态'), '全局配置').click();
  const dialog = app.dialog('Caddy 全局配置');
  await dialog.getByLabel('日志保留份数').fill('31');
  await button(dialog, '保存').click();
  await card('全局配置').getByText('31 份').waitFor();
  await dialog.locator('.el-dialog__headerbtn').click();
  await app.dialog('Caddy 容器状态').locator('.el-dialog__headerbtn').click();
});

test("a site's folder opens on its own node, whichever the file manager had", async () => {
  // The folder is named after the site's id, here 1. It is made in the second node's root only, so
  // home.html can be listed only if the file manager has left node 1, where it was opened first.
  const folder = join(second.root, 'caddy/website/1');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'home.html'), '');
  await app.visit('/system/file?nodeId=1');
  await app.shows('甲 (1)');

  await app.visit('/website/site');
  await app.pickNode('乙');
  await button(row('other.test'), '打开站点目录').click();
  await row('home.html').waitFor();
});
