/*
 * Compares the app's downloads from a node with those of `curl` from the same node, over the same
 * route to the same path on disk. A first download of 1 GB gives the memory growth and the number
 * of progress events; five further rounds give the speeds, and a folder of 10000 small files comes
 * last.
 */
import { execFile } from 'node:child_process';
import { createReadStream, mkdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { finished } from 'node:stream/promises';
import { promisify } from 'node:util';
import { openApp, type App } from '../app';
import { startPeer } from '../peers/fleet/peer';
import { freePort } from '../peers/port';
import { figure } from './figure';
import { followTask, measure } from './in-console';
import { median } from './median';

export const name = '下载到本机';

const FILES = 10_000;
const ROUNDS = 5;
const GIGABYTE = 1024 ** 3;
const LARGE = '/file/download?path=%2F&name=large.bin&type=file';

const runTool = promisify(execFile);

/** A node that also lets `curl` in, which cannot have the console's identity. */
async function startSharedNode({ page, profile }: App) {
  const [key, cert, ca] = [join(profile, 'curl.key'), join(profile, 'curl.pem'), join(profile, 'ca.pem')];
  await runTool('openssl', ['req', '-x509', '-noenc', '-subj', '/CN=curl', '-keyout', key, '-out', cert]);
  // The port is settled before the node runs, because the console has to register the address
  // first and hand out the certificate that the node starts with.
  const port = await freePort();
  const certificate = await page.evaluate(async (address) => {
    await api.nodeAdd({ id: 1, type: '1', address, remark: '' });
    return api.nodeGetCert(1);
  }, `127.0.0.1:${port}`);
  writeFileSync(ca, certificate.caCert);
  // The node accepts clients by this list, so curl's self-signed certificate is put beside the
  // console's CA. Curl itself gets the CA alone, to check the node.
  const caCert = `${certificate.caCert}\n${readFileSync(cert, 'utf8')}`;
  const node = await startPeer('node', { ...certificate, caCert }, { port });
  const access = ['--noproxy', '*', '--cacert', ca, '--cert', cert, '--key', key];
  const curl = (path: string, saved: string) =>
    runTool('curl', ['-sSf', ...access, '-o', saved, `https://${node.address}${path}`]);
  return { ...node, curl };
}

export async function run() {
  const app = await openApp();
  const { root, curl, stop } = await startSharedNode(app);
  writeFileSync(join(root, 'large.bin'), '');
  // Extends the empty file to 1 GB of zeros without writing them out.
  truncateSync(join(root, 'large.bin'), GIGABYTE);
  // How fast the node's disk reads is not the console's matter.
  await finished(createReadStream(join(root, 'large.bin')).resume());
  // All in one folder: sub-folders would count towards the limit, which the files alone reach.
  mkdirSync(join(root, 'many'));
  for (let index = 0; index < FILES; index++)
    writeFileSync(join(root, 'many', `${index}.txt`), `第 ${index} 个文件`);
  // Listens before the first download starts. The count is read right after that download, so the
  // later rounds do not enter the figure.
  const events = await app.page.evaluateHandle(() => {
    const count = { events: 0 };
    api.taskOnProgress(() => void count.events++);
    return count;
  });

  const file = { nodeId: '1', path: LARGE, filename: 'large.bin' };
  const saved = join(app.profile, 'downloads', 'large.bin');
  const download = () => followTask(app, () => app.page.evaluate((file) => api.downloadNodeFile(file), file));
  const large = await download();
  const { events: told } = await events.jsonValue();
  const [own, bare]: [number[], number[]] = [[], []];
  // Taking turns lets a slow spell of the machine fall on both sides alike.
  for (let round = 0; round < ROUNDS; round++) {
    // Both ways save to this path. `rmSync` throws when the file is missing, so a download that
    // ended up elsewhere stops the run here.
    rmSync(saved);
    bare.push((await measure(app, () => curl(LARGE, saved))).seconds);
    rmSync(saved);
    own.push((await download()).seconds);
  }
  const many = await followTask(app, () =>
    app.page.evaluate(() => api.downloadNodeDir({ nodeId: '1', path: '/many' })),
  );
  await stop();
  await app.close();
  // Seconds become a rate: a median of 4 s gives 256 MB/s. The ratio is curl's time over the
  // app's, so 0.9 lets the app take about 1.11 times as long.
  return {
    '下载 1 GB': figure(1024 / median(own), 'MB/s', { atLeast: 200 }),
    '与 curl 之比': figure(median(bare) / median(own), '', { atLeast: 0.9 }),
    主进程内存增长: figure(large.grown, 'MB', { atMost: 50 }),
    每秒进度事件: figure(told / large.seconds, '个', { atMost: 10 }),
    '含 10000 个小文件的文件夹': figure(many.seconds, 's', { atMost: 60 }),
  };
}
