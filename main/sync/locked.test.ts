/*
 * Takes a replica through data it cannot decrypt and back into service without a second import.
 * The steps build on each other through the one database, so their order matters.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { getIdentity } from '../certificate/replica-identity';
import { database } from '../core/database';
import { setMode } from '../core/sync-mode';
import { resumeSync, startSync } from './modes';
import { getStatus } from './status';
import { setReplicaData } from './store';

vi.mock('electron', () => import('../../test/electron-stub'));

const pem = '-----BEGIN X-----\n-----END X-----\n';

beforeAll(() => database.init());
afterAll(() => database.close());

test('a replica whose data do not open says so, and takes up its service once they do', () => {
  const cloud = { type: 's3', path: 'a', config: {} } as const;
  setReplicaData({ keyId: 'key', rsaPrivateKey: pem, caCert: pem, syncCert: pem, syncKey: pem, cloud });
  setMode('replica');
  // Encryption is on, without the master key for this machine.
  database.setConfig('crypto:salt', 'c2FsdA==');
  // Has to return, not throw; the failure shows in the status.
  startSync();
  expect(getStatus()).toMatchObject({
    mode: 'replica',
    replica: {
      imported: false,
      lastResult: 'error',
      lastError: '协同数据已加密，当前设备无法解密，请先使用恢复密钥',
    },
  });
  expect(getIdentity).toThrow();

  database.run("DELETE FROM config WHERE key = 'crypto:salt'");
  // The cycle this starts is not awaited, so the identity must be back by the time the call
  // returns.
  resumeSync();
  expect(getStatus().replica.imported).toBe(true);
  expect(getIdentity().cert).toBe(pem);
});
