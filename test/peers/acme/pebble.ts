import { X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { get } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { smallAuthority } from '../fleet/certificates';
import { freePort } from '../port';
import { startServer } from '../server';

/** No waiting before a validation, no nonce refused at random, and a validated name is always remembered. */
const BEHAVIOUR = 'PEBBLE_VA_NOSLEEP=1 PEBBLE_WFE_NONCEREJECT=0 PEBBLE_AUTHZREUSE=100';

/** A real ACME server on loopback, which validates through the given name server. Its https is signed by `caCert`. */
export async function startPebble(nameServer: string) {
  const { caCert, serverCert, serverKey } = await (await smallAuthority()).serverCertificate('127.0.0.1');
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-pebble-'));
  const file = (name: string, content: string) => {
    writeFileSync(join(folder, name), content);
    return join(folder, name);
  };
  const [port, managementPort] = await Promise.all([freePort(), freePort()]);
  const pebble = {
    listenAddress: `127.0.0.1:${port}`,
    managementListenAddress: `127.0.0.1:${managementPort}`,
    certificate: file('cert.pem', serverCert),
    privateKey: file('key.pem', serverKey),
  };
  const args = ['-config', file('pebble.json', JSON.stringify({ pebble })), '-dnsserver', nameServer];
  const log = file('log', '');
  const command = `exec env ${BEHAVIOUR} pebble "$@" 2>"$0"`;
  const server = await startServer('sh', ['-c', command, log, ...args], port, log);

  return {
    caCert,
    settings: { acmeDirectoryUrl: `https://${pebble.listenAddress}/dir` },
    /** Whether each certificate of a chain is signed by the next, and the last by this server's root. */
    async hasIssued(chain: string): Promise<boolean> {
      const [reply] = await once(
        get(`https://${pebble.managementListenAddress}/roots/0`, { ca: caCert }),
        'response',
      );
      const certificates = `${chain}\n${await text(reply)}`
        .match(/-----BEGIN[^]+?END CERTIFICATE-----/g)!
        .map((pem) => new X509Certificate(pem));
      return certificates.slice(1).every((issuer, index) => certificates[index]!.verify(issuer.publicKey));
    },
    async stop(): Promise<void> {
      await server.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
