import { spawnSync } from 'node:child_process';
import { startNameServer } from '../acme/name-server';
import { startPebble } from '../acme/pebble';
import { startResolvers } from '../acme/resolvers';
import type { Zone } from '../dns/zone';

const hasPebble = () => process.platform !== 'win32' && !spawnSync('pebble', ['-help']).error;

/** A certificate authority and public resolvers over the trial's zone. */
export async function trialIssuance(zone: Zone) {
  const resolvers = await startResolvers(zone);
  // Without pebble nothing listens there, which keeps a trial away from the real authority.
  const noAuthority = { caCert: '', settings: { acmeDirectoryUrl: 'https://127.0.0.1:1/dir' }, stop() {} };
  if (!hasPebble()) return [resolvers, noAuthority];

  const pebble = await startPebble((await startNameServer(zone)).address);
  return [resolvers, pebble];
}
