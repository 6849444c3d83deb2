import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { smallAuthority } from './fleet/certificates';

/** A web server on loopback. Whoever is to accept it takes the authority in `caFile`. */
export async function startHttps(answer: RequestListener) {
  // A client that trusts several authorities of one name tries only the first.
  const authority = await smallAuthority(`Test Root ${randomUUID()}`);
  const { caCert, serverCert, serverKey } = await authority.serverCertificate('127.0.0.1');
  const directory = mkdtempSync(join(tmpdir(), 'kivoran-https-'));
  const caFile = join(directory, 'ca.pem');
  writeFileSync(caFile, caCert);

  const server = createServer({ cert: serverCert, key: serverKey }, answer);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    origin: `https://127.0.0.1:${(server.address() as AddressInfo).port}`,
    caCert,
    caFile,
    async stop(): Promise<void> {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
      rmSync(directory, { recursive: true, force: true });
    },
  };
}
