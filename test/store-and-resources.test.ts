/*
 * Walks through the app store and the pages for images, networks and volumes, with two nodes
 * behind them. What the page shows is compared with the calls each node has recorded, above all to
 * prove that a request was not sent or went to the right node. The nodes are shared by the whole
 * run and only their faults are cleared between tests. Tests that count changes therefore compare
 * with an earlier count, unless nothing can have been sent before them.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { manyImages } from './peers/fleet/images';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let shop: FleetPeer;
let blog: FleetPeer;
beforeAll(async () => {
  // The name contains a port, so the colon in it must not be mistaken for the start of a tag. The
  // store test expects the template's own tag after it.
  app = await openApp({ settings: { caddyImageName: 'images.example:5000/team/caddy' } });
  page = app.page;
  fleet = fleetOf(page);
  shop = await fleet.startNode(1, { remark: '商城' });
  blog = await fleet.startNode(2, { remark: '博客' });
});
afterEach(() => {
  shop.faults.clear();
  blog.faults.clear();
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/**
 * Several messages can be on the page at once, and the last is the newest.
 */
const toast = (text: string) => page.locator('.el-message', { hasText: text }).last();
const press = (scope: Locator, name: string) => scope.getByRole('button', { name, exact: true }).click();
const row = (text: string) => page.locator('.el-table__row', { hasText: text });
/**
 * Returns the trimmed cells in the order of the columns, which is what the slices in the tests
 * count on. The text has to fit one row only, as waiting on several is an error.
 */
const cells = async (text: string) => {
  await row(text).waitFor();
  return (await row(text).locator('td').allInnerTexts()).map((cell) => cell.trim());
};
const search = (text: string) => page.getByPlaceholder(/^搜索/).fill(text);
const total = (count: number) => app.shows(`共 ${count} 条数据`);
/**
 * Whatever is not a GET counts as a change, so an unchanged length proves that nothing was asked
 * of the node.
 */
const changesOn = (node: FleetPeer) => node.calls.filter(({ method }) => method !== 'GET');
const lastChangeOn = (node: FleetPeer) => changesOn(node).at(-1);

async function open(path: string, node = '商城') {
  await app.visit(path);
  await app.pickNode(node);
}

describe('the app store', () => {
  const cards = () => page.getByRole('article');

  test('narrows the catalogue by category and search, and starts over', async () => {
    await app.visit('/app');
    await total(68);
    await page.getByLabel('第 4 页').click();
    // 68 apps at 20 a page leave 8 for page 4.
    await expect.poll(() => cards().count()).toBe(8);

    // Chosen while on page 4, which 22 results do not have. The 20 cards below show that the list
    // went back to a full page.
    await page.getByRole('radiogroup').getByText('实用工具').click();
    await total(22);
    expect(await cards().count()).toBe(20);
    await search(' 白板 ');
    await expect.poll(() => cards().allInnerTexts()).toEqual([expect.stringContaining('Excalidraw')]);
    await search('MYSQL');
    await app.shows('暂无匹配的应用');
    expect(await page.locator('.pager').count()).toBe(0);

    await app.button('刷新').click();
    // Both filters are dropped by the refresh, or the total would not be 68 again.
    await total(68);
    expect(await cards().first().innerText()).toContain('Caddy');
  });

  test('shows a template with the image that this installation names, and hands it to the editor', async () => {
    await app.visit('/app');
    await press(page.getByRole('article', { name: 'Caddy' }), '安装');
    await app.shows('images.example:5000/team/caddy:v1.0.1');
    // The first button only opens the template. The store is left with the second one, inside the
    // dialog.
    expect(page.url()).toMatch(/#\/app$/);

    // The editor drops its query as soon as it has read it.
    const arrived = page.waitForEvent('framenavigated', (frame) =>
      frame.url().endsWith('#/node/container-editor?appId=caddy'),
    );
    // The listener above is set up before this click, since the address it looks for is there only
    // for a moment.
    await press(app.dialog('Caddy'), '安装');
    await arrived;
  });
});

describe('images', () => {
  test('a pull is checked, followed as a task and sent only once', async () => {
    await open('/node/image');
    await app.button('拉取镜像').click();
    const dialog = app.dialog('拉取镜像');
    const reference = dialog.getByLabel('镜像引用');
    const enter = async (text: string) => {
      await reference.fill(text);
      await reference.press('Enter');
    };
    await enter('  ');
    await dialog.getByText('请输入镜像引用').waitFor();
    // Blanks alone count as no input, and the page itself stops them before anything is sent.
    expect(changesOn(shop)).toEqual([]);
    await enter('Not valid');
    await dialog.getByText('镜像引用格式无效').waitFor();
    await toast('镜像引用格式无效').waitFor();

    await dialog.locator('.el-switch').click();
    await enter(' redis:8 ');
    await app.dialog('任务进度').getByText('镜像拉取').waitFor();
    // The spaces around the reference are gone, and useMirror reflects the switch turned on just
    // before.
    expect(lastChangeOn(shop)?.body).toEqual({ ref: 'redis:8', useMirror: true });
    await app.dialog('任务进度').getByText('任务执行完成').first().waitFor();
    await press(app.dialog('任务进度'), '关闭');
    await dialog.getByText(`任务 ID: ${shop.tasks.all()[0]!.id}`).waitFor();
    // The reference is still in the field, so Enter could send the same pull again. The single
    // task counted below shows that it does not.
    await reference.press('Enter');
    await press(dialog, '关闭');
    expect(shop.tasks.all()).toHaveLength(1);
    expect((await cells('redis')).slice(1, 4)).toEqual(['redis', '8', '未使用']);
  });

  test('a pull that names no task has failed', async () => {
    // An answer that reports success but carries no task id. There is nothing to follow, so the
    // page must show an error and leave the progress dialog closed.
    blog.answer('POST /images/pull', () => good({}));
    await open('/node/image', '博客');
    await app.button('拉取镜像').click();
    await page.getByLabel('镜像引用').fill('redis');
    await press(app.dialog('拉取镜像'), '拉取镜像');
    await app.dialog('拉取镜像').getByText('未返回任务ID').waitFor();
    expect(await app.dialog('任务进度').count()).toBe(0);
    await press(app.dialog('拉取镜像'), '取消');
  });

  test('an image in use goes only by force, which the next deletion does not inherit', async () => {
    // A container made from the image is what makes the node refuse the plain deletion.
    shop.containers.run({ name: 'web', image: 'nginx' });
    await open('/node/image');
    const [id, ...shown] = await cells('nginx');
    // One tag is shown and the others are only counted, so an image with three tags reads latest
    // +2.
    expect(shown.slice(0, 3)).toEqual(['nginx', 'latest +2', '使用中']);

    const dialog = app.dialog('删除镜像');
    await press(row('nginx'), '删除');
    await press(dialog, '确认删除');
    await dialog.getByText('镜像正在被容器使用').waitFor();
    await dialog.locator('.el-checkbox').click();
    // The button changes its name when force is ticked. For alpine below the plain name must be
    // back, which shows that the dialog forgot the tick.
    await press(dialog, '强制删除');
    await toast('镜像删除成功').waitFor();
    await row('nginx').waitFor({ state: 'detached' });
    // The id comes from the first cell of the row, so this also ties the request to the image that
    // was shown.
    expect(lastChangeOn(shop)?.path).toBe(`/images/${id}?force=true`);

    await press(row('alpine'), '删除');
    await press(dialog, '确认删除');
    await row('alpine').waitFor({ state: 'detached' });
    expect(lastChangeOn(shop)?.path).not.toContain('force');
  });

  test('pruning keeps a failure to its dialog, and reloads the list when its result is closed', async () => {
    await open('/node/image');
    await row('<none>').waitFor();
    await app.button('清理缓存').click();
    const dialog = app.dialog('清理悬空镜像');
    const held = shop.faults.hold('/images/prune', { refuse: '已有清理在进行' });
    await press(dialog, '开始清理');
    await app.button('清理中...').waitFor();
    // Must not close the dialog while the pruning runs. The refusal released next can only be read
    // if it is still open.
    await page.keyboard.press('Escape');
    await held.release();
    await dialog.getByText('已有清理在进行').waitFor();
    expect(await toast('已有清理在进行').count()).toBe(0);

    shop.faults.clear();
    await press(dialog, '开始清理');
    await app.shows('已清理 1 个悬空镜像');
    // The result replaces the form, so the pruning cannot be started twice from one opening.
    expect(await app.button('开始清理').count()).toBe(0);
    await press(dialog, '关闭');
    await row('<none>').waitFor({ state: 'detached' });
  });

  test('a long list is searched and paged in the page, and a failed or empty one is announced', async () => {
    let images = manyImages(160);
    // The answer reads the variable at each request, so assigning to images below changes what the
    // next refresh gets.
    blog.answer('GET /images', () => good({ images }));
    await open('/node/image', '博客');
    await total(160);
    await page.getByLabel('第 3 页').click();
    expect((await cells('service-100'))[3]).toBe('-');
    images = images.slice(0, 60);
    await app.button('刷新').click();
    // Page 3 no longer exists with 60 images, so the list has to move to a page that does.
    await row('service-59').waitFor();
    await search('SERVICE-5');
    // service-5 itself and service-50 to service-59 make 11, found although the search is in
    // capitals.
    await total(11);

    blog.faults.set('/images', { missing: true });
    await app.button('刷新').click();
    await toast('加载镜像失败: 获取镜像列表失败').waitFor();
    // A failed read empties the list, so the rows of the last good one do not pass for current.
    await total(0);
    blog.faults.clear();
    images = [];
    await app.button('重试').click();
    await toast('未找到镜像').waitFor();
  });
});

describe('networks', () => {
  test('a network is created under a valid name and deleted; those of the system stay', async () => {
    await open('/node/network');
    expect((await cells('host')).slice(0, 7)).toEqual(['host', 'host', '-', '-', '0', '否', '否']);
    const protectedLinks = page.locator('button[title="系统网络无法删除"]:disabled');
    expect(await protectedLinks.count()).toBe(4);

    await app.button('创建网络').click();
    const dialog = app.dialog('创建网络');
    const create = async (name: string) => {
      await dialog.getByLabel('网络名称').fill(name);
      await press(dialog, '确认创建');
    };
    // Earlier tests have already changed things on this node, so only the difference counts.
    const before = changesOn(shop).length;
    for (const [name, problem] of [
      ['', '请输入网络名称'],
      ['a', '名称长度为 2-63 个字符'],
      ['_inner', '只允许字母、数字、下划线、点和连字符'],
    ] as const) {
      await create(name);
      await dialog.getByText(problem).waitFor();
    }
    expect(changesOn(shop)).toHaveLength(before);
    // Passes the rules of the form, so this refusal is the node's. The dialog stays open for the
    // next name.
    await create('bridge');
    await toast('网络已存在: bridge').waitFor();
    // Uses each of the permitted signs once, an underscore, a dot and a hyphen, none of them in
    // front.
    await create('bridge_2.a-b');
    await toast('网络创建成功').waitFor();

    await search('bridge');
    await total(3);
    await press(row('bridge_2'), '删除');
    await app.shows('确定要删除网络 "bridge_2.a-b" 吗？');
    await app.button('确定').click();
    await toast('网络删除成功').waitFor();
    await total(2);
  });

  test('the late list of the node picked before is not shown', async () => {
    // A name that the other node does not have, so that one leaked row is enough to recognise the
    // wrong list.
    shop.answer('GET /networks', () => good({ networks: [{ id: '1', name: 'shop-only' }] }));
    await open('/node/network', '博客');
    await total(4);
    const held = shop.faults.hold('/networks');
    await app.pickNode('商城');
    await app.shows('加载网络列表中...');
    // The rows of the old node have to go at once, not when the new list arrives, which is still
    // being held.
    await total(0);
    await app.pickNode('博客');
    await total(4);
    await held.release();
    // Without this wait the check could run before the late answer had a chance to show.
    await app.settled();
    expect(await row('shop-only').count()).toBe(0);
  });
});

describe('volumes', () => {
  test('a volume is created, and one in use goes only by force', async () => {
    await open('/node/volume');
    expect((await cells('shared-uploads')).slice(3, 5)).toEqual(['2', '1.5 GB']);
    expect((await cells('build-cache')).slice(3, 5)).toEqual(['-', '-']);
    await app.button('创建存储卷').click();
    await page.getByLabel('存储卷名称', { exact: true }).fill('reports ');
    await app.button('确认创建').click();
    // A new volume shows real zeros, unlike the dashes of build-cache, so an unknown figure and
    // zero are kept apart.
    expect((await cells('reports')).slice(3, 5)).toEqual(['0', '0 B']);

    const dialog = app.dialog('删除存储卷');
    await press(row('shared-uploads'), '删除');
    await press(dialog, '确认删除');
    await dialog.getByText('存储卷正在使用中').waitFor();
    expect(await toast('存储卷正在使用中').count()).toBe(0);
    // The label repeats the count from the list, 2, so the person deciding sees what a forced
    // deletion would affect.
    await dialog.getByText('强制删除（当前有 2 个容器引用此存储卷）').click();
    await press(dialog, '确认删除');
    await toast('存储卷删除成功').waitFor();
    await total(2);
    await search('local');
    await app.shows('没有匹配的存储卷');
  });

  test('a deletion goes to the node it was opened on, with the name as one path segment', async () => {
    // The slash would split the path and the question mark would start a query, so the name has to
    // be encoded. The creation time cannot be read as a date and must show as a dash.
    const volumes = [
      { name: 'a/b?c', driver: 'nfs', mountpoint: '', refCount: 0, size: 512, createdAt: '?' },
    ];
    // Both nodes offer the same volume and accept its deletion, so a request to the wrong one
    // would succeed unnoticed on the page. Only the recorded calls can tell.
    for (const node of [shop, blog]) {
      node.answer('GET /volumes', () => good({ volumes }));
      node.answer('DELETE /volumes/:name', () => good());
    }
    await open('/node/volume', '博客');
    expect((await cells('a/b?c')).slice(4, 6)).toEqual(['512.0 B', '-']);
    await press(row('a/b?c'), '删除');
    // No container refers to the volume, so there is nothing to force.
    expect(await app.dialog('删除存储卷').getByRole('checkbox').count()).toBe(0);

    // The picker moves on behind the dialog, as it does when the list of nodes arrives late.
    await page.locator('main .el-select__wrapper').first().dispatchEvent('click');
    await page.getByRole('option', { name: '商城' }).dispatchEvent('click');
    // The page must have moved to the other node before the deletion is confirmed, or the test
    // would not show which node the dialog remembers.
    await page.locator('main').getByText('商城 (1)').waitFor();
    const before = changesOn(shop).length;
    await app.button('确认删除').click();
    await expect.poll(() => lastChangeOn(blog)?.path).toBe('/volumes/a%2Fb%3Fc');
    expect(changesOn(shop)).toHaveLength(before);
  });
});
