/*
 * Runs the import request through the registered handlers, with a bundle file written beforehand
 * and a stubbed dialog that picks it. The number of dialogs opened tells whether an import read
 * the file again or used the bundle that was waiting.
 */
import { writeFileSync } from 'node:fs';
import { app, dialog } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { request } from '../../test/request';
import { database } from '../core/database';
import { buildBundle } from './bundle';
import { buildPayload } from './payload';
import { registerSyncIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

const pem = '-----BEGIN X-----\n-----END X-----\n';
const file = () => `${app.getPath('userData')}/kvr-sync.dat`;
const openDialog = vi.mocked(dialog.showOpenDialog);
const parts = { caCert: pem, syncCert: pem, syncKey: pem, nodes: [], l2: null, cloudCredential: null };

const importBundle = (choice: object) =>
  request('syncImportBundle', { password: 'correct horse', ...choice });

beforeAll(async () => {
  await database.init();
  // One local node is enough to make an import ask for consent.
  database.insert('nodes', { id: 1, type: '1', address: '10.0.0.1:3008' });
  registerSyncIpc();
  const bundle = await buildBundle(
    {
      v: 1,
      exportedAt: '',
      keyId: 'key',
      rsaPrivateKey: pem,
      payload: buildPayload({ seq: 1, ...parts }),
      cloud: { type: 's3', config: {}, path: 'a' },
    },
    'correct horse',
  );
  writeFileSync(file(), bundle);
  openDialog.mockResolvedValue({ canceled: false, filePaths: [file()] });
});
afterAll(() => database.close());

// The first three imports each open the dialog: nothing waits at the first, the second brings no
// consent and thereby drops the waiting bundle, and the third again finds nothing. The fourth
// answers the third, so the count stays at 3.
test('a bundle waits for consent, until the next import that is not the answer', async () => {
  const waits = { needConfirm: true, localCount: 1 };
  // Nothing is waiting yet, so that there is nothing to consent to.
  expect(await importBundle({ confirmReplace: true })).toEqual(waits);
  await expect(importBundle({ password: 'wrong' })).rejects.toThrow('密码错误或文件已损坏');
  expect(await importBundle({ confirmReplace: true })).toEqual(waits);
  expect(openDialog).toHaveBeenCalledTimes(3);

  expect(await importBundle({ confirmReplace: true })).toMatchObject({ result: 'ok', nodes: 0 });
  expect(openDialog).toHaveBeenCalledTimes(3);
});
