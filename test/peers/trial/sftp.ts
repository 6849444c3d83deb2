/*
 * Starts an SSH server with a single random-password login and hands each SFTP session to
 * `serveFolder`, all on one temporary folder that `stop` deletes.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startSshServer } from '../ssh-server';
import { serveFolder } from './sftp-folder';

/** An SFTP server on loopback with an empty folder, for any user on any system; it has no shell. */
export async function startSftp() {
  // `serveFolder` compares resolved paths with this one, so a temporary directory reached through
  // a link, as on macOS, has to be resolved first.
  const files = realpathSync(mkdtempSync(join(tmpdir(), 'kivoran-sftp-')));
  const login = { username: 'trial', password: randomUUID() };
  const { host, port, stop } = await startSshServer((client) => {
    client.on('authentication', (attempt) => {
      const { method, username } = attempt;
      if (method === 'password' && username === login.username && attempt.password === login.password)
        attempt.accept();
      else attempt.reject(['password']);
    });
    client.on('session', (accept) => accept().on('sftp', (open) => serveFolder(open(), files)));
  });
  return {
    config: { host, port, authMethod: 'password', ...login },
    files,
    // The server ends before its folder is removed.
    async stop() {
      stop();
      rmSync(files, { recursive: true, force: true });
    },
  };
}
