/*
 * Holds the state of the machine's service, swap and clock in objects that live as long as the
 * peer, and its hosts file as a real file under the peer's root. Reads return the current state.
 * Swap and clock synchronisation change through the "done" callback of a task, so the request that
 * starts one returns a task id and not the result.
 */
import { copyFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { good, Refusal, type Family } from './routes';

/** The machine itself: its services, swap, hosts file and clock. */
export const maintenance: Family = ({ answer, tasks, root }) => {
  const service = { active: true, enabled: true };
  const swap = { sizeMB: 2048, enabled: true, usedMB: 312, swappiness: 60 };
  const clock = { auto_sync: false, synchronized: false, ntp_server: '' };
  const hosts = join(root, 'hosts');
  // Written at once, so that a read before any change finds a file. The host name is the part of
  // the root's name after its last dash.
  writeFileSync(hosts, `127.0.0.1\tlocalhost\n127.0.1.1\t${root.split('-').at(-1)}\n`);

  answer('GET /service/status', () => good(service));
  answer('POST /service/restart', ({ body }) => good(undefined, { message: `${body.name} 已重启` }));

  answer('GET /swap/status', () => good(swap));
  answer('POST /swap/config', ({ body: { sizeMB } }) => {
    // Size 0 turns swap off. Any new size also resets the used amount.
    const done = () => Object.assign(swap, { sizeMB, usedMB: 0, enabled: sizeMB > 0 });
    return good(undefined, { taskId: tasks.start('swap-config', { name: '配置 SWAP', done }) });
  });

  answer('GET /hosts', () => good({ content: readFileSync(hosts, 'utf8') }));
  answer('POST /hosts', ({ body }) => {
    // Keeps one backup, which the next save overwrites with the content it replaces.
    if (existsSync(hosts)) copyFileSync(hosts, `${hosts}.bak`);
    writeFileSync(hosts, body.content);
    return good();
  });

  answer('GET /time', () =>
    good({
      ...clock,
      now_iso: new Date().toISOString(),
      timezone: 'Asia/Shanghai',
      installed: true,
      active_server: clock.ntp_server,
      offset_text: clock.synchronized ? '+0.8 ms' : '+74.2 s',
    }),
  );
  answer('PUT /time/config', ({ body }) => {
    // Checked before the merge, so a refused request leaves the clock as it was.
    if (body.ntp_server?.includes(' ')) throw new Refusal('NTP 服务器地址无效');
    Object.assign(clock, body);
    return good();
  });
  answer('POST /time/sync', () => {
    const done = () => void (clock.synchronized = true);
    return good({ taskId: tasks.start('time-sync', { name: '时间校准', done }) });
  });
};
