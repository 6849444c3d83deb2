import { existsSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { SSHD, startSshd } from '../sshd';

/**
 * Every session begins here, so there is no SFTP, in which one press would delete the user's own files. The shell's
 * history, too, is left as it was.
 */
const GREETING_SHELL = [
  '[ -n "$SSH_ORIGINAL_COMMAND" ] && exec "$SHELL" -c "$SSH_ORIGINAL_COMMAND"',
  'echo "试用服务器：这是本机用户 $USER 的 shell，命令会在您的电脑上真实执行。"',
  'HISTFILE= exec "$SHELL" -l',
].join('; ');

/** The trial console's SSH server with its credential, on machines that have one. */
export function trialSshd() {
  let server: Awaited<ReturnType<typeof startSshd>> | undefined;
  return {
    async start(page: Page): Promise<void> {
      if (process.platform !== 'linux' || !existsSync(SSHD)) return;
      server = await startSshd({
        settings: ['AcceptEnv LANG', 'DisableForwarding yes', `ForceCommand exec sh -c '${GREETING_SHELL}'`],
      });
      const credential = { name: '试用服务器', type: 'ssh-terminal', config: JSON.stringify(server.config) };
      await page.evaluate((given) => api.credentialCreate(given), credential);
    },
    stop: () => server?.stop(),
  };
}
