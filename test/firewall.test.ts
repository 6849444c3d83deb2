/*
 * Drives the firewall page in one application against two simulated nodes, and checks both what
 * the page shows and which requests reach a node. The tests share the application and build on
 * each other: the first leaves node 1 with a running firewall, the second turns it off and moves
 * to node 2, and the third goes on from there. Held replies let a test look at the page between a
 * request and its answer, and faults stand for a broken or refusing node. Run in another order,
 * the tests would not find the page as they expect it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';

const NOT_RUNNING = '防火墙未运行，以下规则暂未生效。开启防火墙后才会生效。';

let app: App;
let fleet: ReturnType<typeof fleetOf>;
let shop: FleetPeer;
let host: FleetPeer;
beforeAll(async () => {
  app = await openApp();
  fleet = fleetOf(app.page);
  shop = await fleet.startNode(1, { remark: '商城' });
  host = await fleet.startNode(2, { remark: '宿主', type: '4' });
  // A fixed answer: whatever is sent to this node, it goes on reporting a running firewalld, which
  // the last two tests rely on.
  host.answer('GET /firewall/status', () => good({ faction: 'firewalld', installed: true, active: true }));
  // One port is a number and the other a string, so the page has to cope with both. The first
  // comment contains "kvr-virt:" but does not begin with it, and that rule must stay deletable,
  // while the delete button of the second is expected to be disabled.
  host.answer('GET /firewall/rules', () =>
    good([
      { port: 2222, proto: 'tcp', comment: '不是 kvr-virt: 的' },
      { port: '53', proto: 'udp', interface: 'incusbr0', comment: 'kvr-virt:dns-udp' },
    ]),
  );
  await app.visit('/system/firewall');
});
afterAll(async () => {
  // The fleet was made from the application's page, so it is stopped while that page is still
  // open.
  await fleet.stop();
  await app.close();
});

/**
 * The name of a row is the text of its cells, and a string matches any part of it, so '2222' is
 * enough to find a rule.
 */
const rule = (text: string) => app.page.getByRole('row', { name: text });
const shown = () => app.page.locator('main').innerText();
/**
 * Bodies of the rule requests that reached the node, in the order of its record. Requests that it
 * refused are included, but input that the page itself turned down is not.
 */
const writes = (node: FleetPeer, method: string) =>
  node.calls
    .filter((call) => call.method === method && call.path === '/firewall/rules')
    .map(({ body }) => body);
/**
 * Waits for the dialog to go, so that a later lookup cannot find the one that is closing.
 */
async function answer(question: string, choice: string) {
  await button(app.dialog(question), choice).click();
  await app.dialog(question).waitFor({ state: 'hidden' });
}

test('a firewall is installed and started, and a rule is added and deleted', async () => {
  await app.shows('暂无规则');
  // The page reads the status once by itself, whether the task has ended or not.
  const read = shop.faults.hold('/firewall/status');
  await app.button('安装防火墙').click();
  await answer('安装防火墙', '安装');
  await app.dialog('任务进度').getByText('防火墙安装').waitFor();
  await app.closeMonitor();
  // The held status is let go after the task has completed; released earlier, it could tell the
  // page of the time before the installation.
  await expect.poll(() => shop.tasks.all()[0]?.status).toBe('completed');
  await read.release();
  await app.shows('UFW 已停止');
  await app.shows(NOT_RUNNING);
  await app.button('开启').click();
  await answer('开启防火墙', '开启');
  await app.shows('防火墙已开启，已放行基础端口');
  await rule('443 TCP 全部 IP IPv6').waitFor();
  expect(await shown()).toContain('UFW 运行中');
  // Checked after the new rule has appeared, because a negative check passes at once on a page
  // that has not been updated yet.
  expect(await shown()).not.toMatch(/防火墙未运行|开机自启: 否/);

  await app.button('添加规则').click();
  const form = app.dialog('添加放行规则');
  await form.getByText('指定 IPv4').click();
  // An empty form gives both messages and sends nothing: the POST bodies compared below do not
  // include this attempt.
  await button(form, '添加').click();
  await app.shows('请输入端口');
  await app.shows('请输入 IPv4 地址或 CIDR');
  await form.getByLabel('端口').fill('9000:8000');
  // This text must not be sent once all addresses are chosen again; the first POST below has an
  // empty source.
  await form.getByLabel('IPv4 地址 / CIDR').fill('left over');
  await form.getByText('全部 IP（含 IPv6）').click();
  await form.getByText('UDP').click();
  await button(form, '添加').click();
  await app.shows('起始端口不能大于结束端口');
  // Spaces, a full-width colon and full-width digits are to be normalised: ' 8000：９０００ ' is sent
  // as '8000:9000'.
  await form.getByLabel('端口').fill(' 8000：９０００ ');
  await form.getByText('指定 IPv4').click();
  await form.getByLabel('IPv4 地址 / CIDR').fill(' 10.0.0.0/8 ');
  await button(form, '添加').click();
  await button(rule('8000:9000 UDP 10.0.0.0/8 IPv4'), '删除').click();
  // The reversed range is in the list too, so it did reach the node before the message about it
  // appeared.
  expect(writes(shop, 'POST')).toEqual([
    { port: '9000:8000', proto: 'udp', source: '' },
    { port: '8000:9000', proto: 'udp', source: '10.0.0.0/8' },
  ]);

  await app.shows('确定删除规则：端口 8000:9000/udp（来源: 10.0.0.0/8，IPv4）？');
  await answer('删除确认', '删除');
  await rule('8000:9000').waitFor({ state: 'detached' });

  const { address } = (await app.page.evaluate(() => api.nodeGet(1)))!;
  // The address has the form host:port. The console reaches the node through this port, so
  // deleting its rule has to bring up the extra warning.
  const port = address.split(':')[1]!;
  await button(rule(`${port} TCP 全部 IP IPv4`), '删除').click();
  await app.page.getByText(`本控制台通过端口 ${port} 连接该节点`).waitFor();
  await answer('删除确认', '取消');
});

test("one node's rules and late replies never show under another", async () => {
  // The reply to switching off node 1 is held back until node 2 is on the page, to see whether it
  // changes the wrong node's state.
  const stop = shop.faults.hold('/firewall/disable');
  await button(app.page.locator('main'), '关闭').click();
  await answer('关闭防火墙', '关闭');
  const status = host.faults.hold('/firewall/status');
  await app.pickNode('宿主');
  // The request has to be on its way before the page is examined, or the state before loading
  // would be checked.
  await status.reached;
  await app.shows('—');
  // While node 2's status is unknown, the page may neither keep node 1's state nor claim that
  // something is not installed or empty.
  expect(await shown()).not.toMatch(/未安装|未运行|安装防火墙|共 0 条/);
  expect(await app.button('删除').count()).toBe(0);
  await status.release();
  await app.shows('firewalld 运行中');
  await stop.release();
  await app.shows('防火墙已关闭');
  // The late success message does appear, but the status is still that of node 2. Had the reply
  // been applied to the node on show, it would no longer be running.
  expect(await shown()).toMatch(/firewalld 运行中\s+开机自启: 否/);

  expect(await button(rule('on incusbr0'), '删除').isDisabled()).toBe(true);
  await button(rule('2222'), '删除').click();
  await answer('删除确认', '删除');
  await app.shows('规则不存在');
  // The rule came without a source or a family; the request carries an empty source and 'ipv4' for
  // them.
  expect(writes(host, 'DELETE')).toEqual([{ port: 2222, proto: 'tcp', source: '', family: 'ipv4' }]);
});

test('a node that does not reply is a failure; one that refuses has no firewall', async () => {
  const failure = app.page.getByText('请求节点 2 失败: 连接中断');
  host.faults.set('/firewall/status', { cut: true });
  await app.button('刷新').click();
  await failure.waitFor();
  // Without a status the page must not state anything about the firewall or its rules, only the
  // failure.
  expect(await shown()).not.toMatch(/未安装|运行|规则|安装防火墙/);

  host.faults.clear();
  // Now the status gets through and only the rules fail. Showing "no rules" here would pass a
  // failure off as an empty list.
  host.faults.set('/firewall/rules', { cut: true });
  await app.button('重试').click();
  await app.shows('firewalld 运行中');
  await failure.waitFor();
  expect(await shown()).not.toContain('暂无规则');

  host.faults.clear();
  // In contrast to a cut connection, this is an answer, and it counts as a node without a
  // firewall.
  host.faults.set('/firewall', { missing: true });
  await app.button('刷新').click();
  for (const text of ['未安装', NOT_RUNNING, '暂无规则']) await app.shows(text);
});
