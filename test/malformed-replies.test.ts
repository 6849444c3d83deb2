/*
 * Gives pages replies with a null inside a list, and checks that the failure is shown to the user
 * and written to the log. The app and one peer node are shared; each test sets the node's answers
 * before it opens the page that asks for them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';

const FAILED = '内容无法显示，收到的数据可能有误，详情见系统日志';

let app: App;
let fleet: ReturnType<typeof fleetOf>;
let node: FleetPeer;
beforeAll(async () => {
  app = await openApp();
  fleet = fleetOf(app.page);
  node = await fleet.startNode(1, { remark: '华东' });
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const loggedErrors = () => app.log().filter(({ title }) => title === '页面出错');

const TASK = { id: '1', status: 'running', createdAt: '' };

// In the fifth row the task list itself is sound and the null sits in the logs of task 1, so the
// detail fails instead of the list. The index in the title tells the two queue rows apart.
test.each([
  ['/system/process', { '/processes': good({ processes: [null, null] }) }, ''],
  ['/dashboard/resource', { '/monitor': good(undefined, { api_version: 2, points: [null] }) }, ''],
  ['/tasks/queue', { '/tasks': good([null]) }, '选择目标'],
  ['/logs/system', { '/log/list': good([null]) }, '选择日志来源'],
  ['/tasks/queue', { '/tasks': good([TASK]), '/tasks/1': good({ ...TASK, logs: [null] }) }, '选择目标'],
  ['/system/file', { '/file-list': good([null]) }, ''],
])('%s fails visibly on a null in a list, and the log says why (%#)', async (page, replies, picker) => {
  for (const [path, reply] of Object.entries(replies)) node.answer(`GET ${path}`, () => reply);
  await app.visit(page);
  if (picker) await app.choose(picker, '华东');
  await app.shows(FAILED);
  // The entry may come after the message, hence the poll. Neighbouring rows use different pages,
  // so an entry left by the previous row cannot match.
  await expect.poll(() => loggedErrors().at(-1)?.content).toMatch(new RegExp(`^${page}\\n(Type)?Error`));
});

test('the task monitor fails alone on a null in a log, and recovers', async () => {
  node.answer('POST /time/sync', () => good({ taskId: 'broken' }));
  node.answer('GET /tasks/broken', () => good({ status: 'running', message: '正在校准', logs: [null] }));
  await app.visit('/node/list');
  await app.button('工具箱').click();
  await app.page
    .locator('.el-card', { hasText: '时间校准' })
    .last()
    .getByRole('button', { name: '刷新' })
    .click();
  await app.button('立即校准').click();
  await app.button('开始校准').click();
  const monitor = app.dialog('任务进度');
  // The null is met when the detailed log is unfolded; until then the monitor shows the task.
  await monitor.getByText('详细日志 (1 条)').click();
  await monitor.getByText(FAILED).waitFor();
  await app.button('重试').click();
  await monitor.getByText('正在校准').waitFor();
  await app.button('后台运行').click();
  // The button lies on the page behind the monitor, so finding it shows that the page outlived the
  // failure.
  await app.button('立即校准').waitFor();
});
