import { existsSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { SSHD, startSshd } from '../sshd';

/** The trial console's SSH server with its credential, on machines that have one. */
export function trialSshd() {
  let server: Awaited<ReturnType<typeof startSshd>> | undefined;
  return {
    async start(page: Page): Promise<void> {
      if (process.platform !== 'linux' || !existsSync(SSHD)) return;
      server = await startSshd({ settings: ['DisableForwarding yes'] });
      const credential = { name: '试用服务器', type: 'ssh', config: JSON.stringify(server.config) };
      await page.evaluate((given) => api.credentialCreate(given), credential);
    },
    stop: () => server?.stop(),
  };
}
