import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let node: FleetPeer;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  node = await fleet.startNode(1);
  mkdirSync(join(node.root, 'etc'), { recursive: true });
  writeFileSync(join(node.root, 'etc/hosts'), '127.0.0.1 localhost\n');
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const press = (key: string) => page.keyboard.press(key);
/** What the next key goes to. */
const expectFocus = (name: string) =>
  expect
    .poll(
      () =>
        page.evaluate(() => {
          const element = document.activeElement!;
          return (
            element.getAttribute('aria-label') ?? element.getAttribute('placeholder') ?? element.textContent
          );
        }),
      { timeout: 3000 },
    )
    .toContain(name);

test('Escape and Enter throw no edited file away', async () => {
  await app.visit('/system/file?nodeId=1&path=/etc');
  await button(page.getByRole('row', { name: 'hosts' }), '编辑').click();
  const editor = page.getByLabel('文件内容');
  await editor.press('x');
  await app.shows('有未保存的修改');
  await press('Escape');
  await expectFocus('取消');
  await press('Enter');
  await app.dialog('提示').waitFor({ state: 'hidden' });
  expect(await editor.inputValue()).toContain('x');
  await press('Escape');
  await button(app.dialog('提示'), '确定').click();
  await editor.waitFor({ state: 'hidden' });
});
