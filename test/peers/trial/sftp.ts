import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, realpathSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import ssh from 'ssh2';
import { serveFolder } from './sftp-folder';

/** An SFTP server on loopback with an empty folder, for any user on any system; it has no shell. */
export async function startSftp() {
  const files = realpathSync(mkdtempSync(join(tmpdir(), 'kivoran-sftp-')));
  const login = { username: 'trial', password: randomUUID() };
  const hostKey = ssh.utils.generateKeyPairSync('ed25519').private;
  const server = new ssh.Server({ hostKeys: [hostKey] }, (client) => {
    client.on('authentication', (attempt) => {
      const { method, username } = attempt;
      if (method === 'password' && username === login.username && attempt.password === login.password)
        attempt.accept();
      else attempt.reject(['password']);
    });
    client.on('session', (accept) => accept().on('sftp', (open) => serveFolder(open(), files)));
    // A console may break its connection off at any time.
    client.on('error', () => {});
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    config: {
      host: '127.0.0.1',
      port: (server.address() as AddressInfo).port,
      authMethod: 'password',
      ...login,
    },
    files,
    async stop() {
      server.close();
      rmSync(files, { recursive: true, force: true });
    },
  };
}
