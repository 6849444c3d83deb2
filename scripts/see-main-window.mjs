// Starts the console as an operator does, sees its main window, and quits it.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { launch } from '../test/launch.mjs';

const profile = mkdtempSync(join(tmpdir(), 'kivoran-'));
const { child, exited, browser } = await launch(process.execPath, ['scripts/start.mjs'], {
  XDG_CONFIG_HOME: profile,
});
const page = browser.contexts().flatMap((context) => context.pages())[0];
await page.getByText('数据概览').first().waitFor();
console.log(`主窗口已打开：${await page.title()}`);
child.kill('SIGTERM');
const code = await exited;
rmSync(profile, { recursive: true, force: true });
process.exit(code ?? 1);
