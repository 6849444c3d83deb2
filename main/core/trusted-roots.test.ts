/*
 * Starts two HTTPS servers, names only the first one's authority as a system root, and lets
 * different kinds of client try both. The variable must be set before `trustSystemRoots` runs, and
 * that before any request. A last test makes sure that the added trust does not extend to
 * `exchange`, which checks a peer by its identity.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { smallAuthority } from '../../test/peers/fleet/certificates';
import { startHttps } from '../../test/peers/https';
import { createS3Client } from '../storage/s3-client';
import { createWebdavClient } from '../storage/webdav-client';
import { exchange } from '../transport/exchange';
import { plainStreamRequest } from '../transport/outside';
import { fetchJson } from '../version/requests';
import { trustSystemRoots } from './trusted-roots';

vi.mock('electron', () => import('../../test/electron-stub'));

const S3 = { region: 'auto', accessKeyId: 'a', secretAccessKey: 'b', bucket: 'c', forcePathStyle: true };

/**
 * Each entry makes one request to the given origin by its own route, since trust that reaches one
 * client need not reach another. Both servers answer any path with `{}`, enough for each call to
 * succeed once the connection stands.
 */
const clients: Record<string, (origin: string) => Promise<unknown>> = {
  download: (origin) => plainStreamRequest(origin),
  'version look-up': (origin) => fetchJson(origin),
  fetch: (origin) => fetch(origin),
  S3: async (endpoint) => (await createS3Client({ ...S3, endpoint })).headBucket({ Bucket: 'c' }),
  WebDAV: async (url) =>
    (await createWebdavClient({ url, username: 'a', password: 'b' }, { idleLimit: 30_000 })).getFileContents(
      '/a',
    ),
};

// Only on Linux does a variable say where the system's roots are.
describe.runIf(process.platform === 'linux')('with an authority that only the system knows', () => {
  let known: Awaited<ReturnType<typeof startHttps>>;
  let unknown: typeof known;
  beforeAll(async () => {
    known = await startHttps((_request, response) => response.end('{}'));
    unknown = await startHttps((_request, response) => response.end('{}'));
    vi.stubEnv('SSL_CERT_FILE', known.caFile);
    await trustSystemRoots();
  });
  afterAll(() => Promise.all([known.stop(), unknown.stop()]));

  test.each(Object.entries(clients))('%s accepts its servers and no others', async (_name, request) => {
    await request(known.origin);
    // The refusal matters as much as the success above: a client that had stopped checking
    // certificates would pass the first line too.
    await expect(request(unknown.origin)).rejects.toThrow();
  });

  test('its servers do not pass for a node or the L2 master', async () => {
    // The identity comes from a separate small authority, while the server's certificate is one
    // that the system roots now accept. The exchange must still fail on the certificate.
    const peer = { address: new URL(known.origin).host, identity: (await smallAuthority()).identity };
    await expect(exchange(peer, { method: 'GET', path: '/' })).rejects.toThrow(/certificate/);
  });
});
