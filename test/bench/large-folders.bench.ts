/*
 * Measures how long the console's main process stalls at most while it lists very large folders
 * over WebDAV, over SFTP and from a node. Each source is prepared first: a small WebDAV server
 * with a fixed listing, real files for the SSH server, and a prepared answer of the node. The
 * lists are then fetched through the page's api, and the app reports the longest stall since it
 * was last asked. What counts is the stall, not the time a listing takes.
 */
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { fleetOf } from '../peers/fleet/in-application';
import { good } from '../peers/fleet/routes';
import { startSshd } from '../peers/sshd';
import { ms, type Figures } from './figure';
import { openTimedApp } from './in-console';
import { median } from './median';

export const name = '大文件夹';

const STORED = 100_000;
const ON_NODE = 50_000;
const ROUNDS = 3;

/** Any folder of this server holds the same files. */
async function startWebdav() {
  const properties =
    '<getcontentlength>1</getcontentlength><getlastmodified>Sun, 27 Dec 2026 00:42:05 GMT</getlastmodified>';
  // The listing is built once and kept as a buffer, so that answering costs this process little
  // while the console is being measured.
  const entries = Array.from(
    { length: STORED },
    (_, index) =>
      `<response><href>/${index}.txt</href><propstat><prop>${properties}</prop></propstat></response>`,
  );
  const listing = Buffer.from(`<multistatus>${entries.join('')}</multistatus>`);
  // Port 0 lets the system choose a free port. It is known only once the server listens, hence the
  // wait before address() is read.
  const server = createServer((_request, reply) => reply.writeHead(207).end(listing)).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return { config: { url, username: 'a', password: 'b' }, stop: () => server.close() };
}

const nodeEntries = Array.from({ length: ON_NODE }, (_, index) => ({
  name: `${index}.log`,
  type: 'text',
  relativePath: `/www/site/${index}.log`,
  sizeBytes: index,
  modified: '2026-12-27 00:42:05',
  permissions: '644',
  owner: 'root',
}));

export async function run() {
  const [app, sshd, webdav] = await Promise.all([openTimedApp(), startSshd(), startWebdav()]);
  const { page } = app;
  const crowded = join(app.profile, 'crowded');
  mkdirSync(crowded);
  // Real files, because the SSH server lists an actual folder.
  for (let index = 0; index < STORED; index++) writeFileSync(join(crowded, `${index}.txt`), '');
  const node = await fleetOf(page).startNode(1);
  node.answer('GET /file-list', () => good(nodeEntries));
  // The api takes the config as a JSON string. The lists refer to the credential by the id
  // returned here.
  const addCredential = async (type: string, config: object) => {
    const credential = { name: type, type, config: JSON.stringify(config) };
    return (await page.evaluate((given) => api.credentialCreate(given), credential)).id;
  };
  const onSftp = { credentialId: await addCredential('ssh', sshd.config), path: crowded };
  const onWebdav = { credentialId: await addCredential('webdav', webdav.config) };

  const figures: Figures = {};
  // Asking for the stall also begins a new span. The first answer is dropped because it covers
  // what came before, and the second covers just this listing.
  async function measure(label: string, list: () => Promise<unknown>) {
    const stalls: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await app.stallSinceLast();
      await list();
      stalls.push(await app.stallSinceLast());
    }
    figures[`${label}，主进程最长停顿（中位数）`] = ms(median(stalls), { atMost: 100 });
  }
  // The result is dropped inside the page. Otherwise 100,000 entries would also have to travel
  // from the page to this bench, which is no part of the listing.
  await measure(`列出 ${STORED} 个 WebDAV 文件`, () =>
    page.evaluate((folder) => api.webdavList(folder).then(() => {}), onWebdav),
  );
  await measure(`列出 ${STORED} 个 SFTP 文件`, () =>
    page.evaluate((folder) => api.sftpList(folder).then(() => {}), onSftp),
  );
  await measure(`列出节点的 ${ON_NODE} 个文件`, () =>
    page.evaluate(() => api.transportHttp(1, { path: '/file-list?path=%2F' }).then(() => {})),
  );

  // The app goes first, while the servers it may still be connected to are running.
  await app.close();
  await Promise.all([sshd.stop(), webdav.stop()]);
  return figures;
}
