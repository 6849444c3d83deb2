import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import ssh, { type Connection } from 'ssh2';

/** An SSH server on loopback for what OpenSSH never does; `attend` answers each client. */
export async function startSshServer(attend: (client: Connection) => void, ident?: string) {
  const hostKey = ssh.utils.generateKeyPairSync('ed25519').private;
  const server = new ssh.Server({ hostKeys: [hostKey], ident }, (client) => {
    // A console may break its connection off at any time.
    client.on('error', () => {});
    attend(client);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    host: '127.0.0.1',
    port: (server.address() as AddressInfo).port,
    stop: () => void server.close(),
  };
}
