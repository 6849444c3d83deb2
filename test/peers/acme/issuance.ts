import { appendFileSync } from 'node:fs';
import { startDnsProviders } from '../dns/providers';
import { startNameServer } from './name-server';
import { startPebble } from './pebble';
import { startResolvers } from './resolvers';

export type IssuancePeers = Awaited<ReturnType<typeof startIssuancePeers>>;

/**
 * All that an issuance talks to, with one zone behind the providers, the resolvers and the CA. The console reaches them
 * with `settings`, and with NODE_EXTRA_CA_CERTS set to `caFile`.
 */
export async function startIssuancePeers() {
  const providers = await startDnsProviders();
  const { zone, caFile } = providers;
  const [resolvers, nameServer] = await Promise.all([startResolvers(zone), startNameServer(zone)]);
  const pebble = await startPebble(nameServer.address);
  appendFileSync(caFile, resolvers.caCert + pebble.caCert);

  return {
    zone,
    providers,
    resolvers,
    nameServer,
    pebble,
    caFile,
    settings: { ...providers.settings, ...resolvers.settings, ...pebble.settings },
    stop: () => Promise.all([providers, resolvers, nameServer, pebble].map((peer) => peer.stop())),
  };
}
