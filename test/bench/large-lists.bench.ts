import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { openApp } from '../app';
import { median } from './median';
import { timeUntilShown } from './until-shown';

export const name = '长列表';

const ENTRIES = 50_000;
const NODES = 1000;

export async function run() {
  const app = await openApp();
  const lines = Array.from({ length: ENTRIES }, (_, index) => {
    const timestamp = new Date(Date.now() - (ENTRIES - index) * 10).toISOString();
    const content = `HTTP请求失败 节点 ${index % 100}: 请求节点 ${index % 100} 超时`;
    return JSON.stringify({ id: `bench-${index}`, type: 'error', title: '传输通道', content, timestamp });
  });
  const [today] = readdirSync(join(app.data, 'log'));
  writeFileSync(join(app.data, 'log', today!), `${lines.join('\n')}\n`);
  const openings: number[] = [];
  for (let round = 0; round < 3; round++) {
    openings.push(
      await timeUntilShown(app.page, '#/logs/system', '.el-pagination__total', `共 ${ENTRIES} 条`),
    );
    await app.page.evaluate(() => void (location.hash = '#/about'));
    await app.page.locator('.el-pagination').waitFor({ state: 'detached' });
  }

  await app.page.evaluate(async (count) => {
    for (let id = 1; id <= count; id++)
      await api.nodeAdd({ id, type: '1', address: `10.0.0.1:${id}`, remark: `业务 ${id}` });
  }, NODES);
  await app.page.evaluate(() => void (location.hash = '#/tasks/queue'));
  await app.page.getByText('暂无任务').waitFor();
  const picker = await timeUntilShown(app.page, 'main .el-select__wrapper', '[role=option]', '业务 1 ');
  await app.close();
  return {
    [`打开有 ${ENTRIES} 条记录的日志（中位数，1 s 以内）`]: `${Math.round(median(openings))} ms`,
    [`展开有 ${NODES} 个节点的选择框（200 ms 以内）`]: `${Math.round(picker)} ms`,
  };
}
