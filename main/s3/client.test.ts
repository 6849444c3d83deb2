/*
 * Drives the cache of clients with a faked clock, from sharing one client through a long use and
 * idling to its replacement.
 */
import { expect, test, vi } from 'vitest';
import { addCredential } from '../../test/transfers';
import { database } from '../core/database';
import { withBucket } from './client';

vi.mock('electron', () => import('../../test/electron-stub'));

test('a client is swept when it is idle, and never under a running transfer', async () => {
  await database.init();
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] });
  const config = { endpoint: 'http://127.0.0.1:1', accessKeyId: 'a', secretAccessKey: 'b', bucket: 'c' };
  const credentialId = addCredential('s3', config);
  const take = () => withBucket(credentialId, async ({ client }) => client);

  const [client, same] = await Promise.all([take(), take()]);
  expect(same).toBe(client);
  const destroy = vi.spyOn(client, 'destroy');
  await withBucket(credentialId, () => vi.advanceTimersByTimeAsync(600_000));
  // The work ended at 600 s. The sweep at 630 s finds exactly 30 s of idling, which is not over
  // the limit; the one at 660 s destroys the client.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(destroy).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(destroy).toHaveBeenCalledOnce();
  expect(await take()).not.toBe(client);
});
