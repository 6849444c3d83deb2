/*
 * Measures in-process how long it takes to set up a certificate authority and sign for five
 * servers, and how long the main loop is held meanwhile.
 */
import { vi } from 'vitest';
import { ms } from './figure';
import { longestStall } from './stall';

vi.mock('electron', () => import('../electron-stub'));

export const name = '签发证书';

export async function run() {
  const { database } = await import('../../main/core/database');
  const { ensureCA, signServerCert } = await import('../../main/certificate/authority');
  await database.init();
  const began = performance.now();
  // Both figures come from this one run.
  const stall = await longestStall(async () => {
    await ensureCA();
    for (let server = 0; server < 5; server++) await signServerCert(`10.0.0.${server}`);
  });
  const each = (performance.now() - began) / 7;
  database.close();
  return {
    '一张证书（平均）': ms(each),
    签发期间主循环最长停顿: ms(stall, { atMost: 50 }),
  };
}
