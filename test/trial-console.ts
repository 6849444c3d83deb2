import { chmodSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { windowsOf } from './app';
import { launch } from './launch.mjs';

export type TrialConsole = Awaited<ReturnType<typeof openTrialConsole>>;

/** The console of `npm run peers`, in which every area has data. All that it writes lies in `folder`. */
export async function openTrialConsole(env: NodeJS.ProcessEnv = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'trial-'));
  // Started by root, a web server reads its files as somebody else.
  chmodSync(folder, 0o755);
  const ownData = join(folder, 'own-data');
  const { child, exited, browser } = await launch(process.execPath, ['scripts/peers.mjs', '--headless'], {
    XDG_CONFIG_HOME: ownData,
    TMPDIR: folder,
    KIVORAN_SKIP_SETUP: '1',
    ...env,
  });
  return {
    ...(await windowsOf(browser)),
    folder,
    /** Where its user's own console would keep its data. */
    ownData,
    exited,
    async close(): Promise<void> {
      child.kill('SIGTERM');
      await exited;
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
