import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openApp } from './app';
import { closeWindow } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import { openTrialConsole } from './trial-console';

/** Everything that a node's terminal prints until it closes. */
const terminalOutput = (page: Page, nodeId: number, typed: string) =>
  page.evaluate(
    ({ nodeId, typed }) =>
      new Promise<string>((resolve) => {
        let output = '';
        // Listens before opening, so that the open event cannot be missed. Events are not told
        // apart by connection, so only one terminal may be open meanwhile.
        api.wsOnEvent((event) => {
          if (event.event === 'open') api.wsSend(event.connId, typed);
          if (event.event === 'message') output += event.data;
          if (event.event === 'close') resolve(output);
        });
        api.wsOpen(nodeId, '/terminal/ws');
      }),
    { nodeId, typed },
  );

test('npm run peers alone gives a console with stand-ins, and leaves nothing behind', async () => {
  const { page, folder, ownData, exited, close } = await openTrialConsole();
  onTestFinished(close);
  expect(await page.evaluate(() => api.nodeList())).toHaveLength(6);
  expect(await page.evaluate(() => api.dnspodDomainSimpleList({ credentialId: 1 }))).toHaveLength(2);
  expect(await page.evaluate(() => api.edgeoneZoneSimpleList({ credentialId: 1 }))).toHaveLength(3);

  expect(await page.evaluate(() => api.versionCheck('node'))).toMatchObject({ version: '3.4.0' });

  await page.getByRole('button', { name: 'AI 助手' }).click();
  await page.getByRole('textbox').fill('搜索 Kivoran');
  await page.getByRole('button', { name: '发送' }).click();
  await page.getByText('Kivoran 3.8 发布').waitFor();

  // `exit` ends the shell and thereby the connection; without a close event the promise would stay
  // pending.
  const output = await terminalOutput(page, 901, 'pwd; exit\n');
  expect(output).toMatch(/^模拟节点：这是本机用户 \S+ 的 shell/);
  expect(output).toContain(join(folder, 'kivoran-node-'));

  await closeWindow(page);
  expect(await exited).toBe(0);
  // Looked at before `close` removes the whole folder, which would hide leftovers.
  expect(readdirSync(folder).filter((name) => name.startsWith('kivoran'))).toEqual([]);
  expect(existsSync(join(ownData, 'kivoran'))).toBe(false);
});

test("where a stand-in's shell cannot start, its terminal says so", async () => {
  const app = await openApp();
  const fleet = fleetOf(app.page);
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await Promise.all([fleet.stop(), app.close()]);
  });
  await fleet.startNode(1);
  // Set once the node runs, so that the start of the shell is what meets a PATH without commands.
  vi.stubEnv('PATH', '/nowhere');
  const resize = JSON.stringify({ type: 'kvr_resize', rows: 30, cols: 100 });
  expect(await terminalOutput(app.page, 1, resize)).toContain('需要 Linux 的 script 命令');
});
