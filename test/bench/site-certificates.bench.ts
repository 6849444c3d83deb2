/*
 * Times the certificate page with a thousand entries, the main loop's stall while certificates are
 * signed, and the way from cancelling an application to the removal of its DNS record. The first
 * part runs in an opened app. The others call the request handlers inside this process, with
 * electron replaced by a stub, since the stall is read from this process's own event loop. The
 * database must be open and the handlers registered before them.
 */
import { readFileSync } from 'node:fs';
import { globalAgent } from 'node:https';
import { vi } from 'vitest';
import { openApp } from '../app';
import { startIssuancePeers } from '../peers/acme/issuance';
import { DNS_CREDENTIALS } from '../peers/dns/providers';
import { smallAuthority } from '../peers/fleet/certificates';
import { request } from '../request';
import { ms } from './figure';
import { median } from './median';
import { longestStall } from './stall';
import { timeUntilShown } from './until-shown';

vi.mock('electron', () => import('../electron-stub'));

export const name = '证书中心';

const CERTIFICATES = 1000;

async function timeToList() {
  const { serverCert: pem, serverKey: key } = await (await smallAuthority()).serverCertificate('example.com');
  const app = await openApp();
  await app.page.evaluate(
    async ({ count, ...pair }) => {
      for (let number = 1; number <= count; number++)
        await api.certificateCreate({ name: `证书 ${number}`, ...pair });
    },
    { count: CERTIFICATES, pem, key },
  );
  const openings: number[] = [];
  for (let round = 0; round < 5; round++) {
    openings.push(await timeUntilShown(app.page, '#/website/cert', '.el-table__row', `证书 ${CERTIFICATES}`));
    // Leaving for the queue makes the next round open the list anew instead of finding its row
    // already there.
    await timeUntilShown(app.page, '#/tasks/queue', '.el-empty', '暂无任务');
  }
  await timeUntilShown(app.page, '#/website/cert', '.el-table__row');
  const reloads: number[] = [];
  for (let round = 0; round < 5; round++) {
    // A fresh name each round, as a row from the round before would end the wait at once.
    const name = `新证书 ${round}`;
    await app.page.evaluate((added) => api.certificateCreate(added), { name, pem, key });
    reloads.push(await timeUntilShown(app.page, '.bar [aria-busy]', '.el-table__row', name));
  }
  await app.close();
  return { opening: median(openings), reload: median(reloads) };
}

/** The resolvers never reply, so that the cancel falls into a query. */
async function timeToCleanUp(): Promise<number> {
  const { settings } = await import('../../main/core/settings');
  const { create } = await import('../../main/credential/store');
  const { taskManager } = await import('../../main/task/manager');
  const peers = await startIssuancePeers();
  Object.assign(settings, peers.settings);
  // The peers' certificates come from their own authority, which the global agent would otherwise
  // refuse.
  globalAgent.options.ca = readFileSync(peers.caFile, 'utf8');
  const { name, type, config } = DNS_CREDENTIALS.aliyun;
  create({ name, type, config: JSON.stringify(config), enabled: 1 });

  // Both holds must stand before the application starts, or the first query could slip through.
  const [query, removal] = [peers.resolvers.faults.hold('/'), peers.providers.faults.hold('/aliyun/delete')];
  // Credential 1 is the one created above, which holds as long as nothing has stored a credential
  // in this database before.
  const application = { mode: 'auto', name, domain: 'example.com', provider: 'aliyun', credentialId: 1 };
  const { taskId } = await request('certificateAcmeApply', application);
  // Cancelling any earlier would miss the running query that the figure is about.
  await query.reached;
  const began = performance.now();
  taskManager.cancelTask(taskId);
  await removal.reached;
  const took = performance.now() - began;
  await removal.release();
  await peers.stop();
  return took;
}

export async function run() {
  const listing = await timeToList();
  const { database } = await import('../../main/core/database');
  const { registerCertificateIpc } = await import('../../main/site-certificate/requests');
  await database.init();
  registerCertificateIpc();
  const stall = await longestStall(async () => {
    for (let round = 0; round < 5; round++)
      await request('certificateSelfSigned', { name: '自签', host: 'example.com', days: 365 });
  });
  const cleanUp = await timeToCleanUp();
  database.close();
  return {
    [`列出 ${CERTIFICATES} 张证书（中位数）`]: ms(listing.reload, { atMost: 300 }),
    '打开页面，含换页的淡出（中位数）': ms(listing.opening),
    自签期间主循环最长停顿: ms(stall, { atMost: 50 }),
    传播检查中取消到开始清理: ms(cleanUp, { atMost: 1000 }),
  };
}
