import { installIdentity } from '../../../main/certificate/replica-identity';
import { database } from '../../../main/core/database';
import { setMode } from '../../../main/core/sync-mode';
import { setL2Config } from '../../../main/l2/settings';
import { smallAuthority } from './certificates';
import { startPeer, type PeerOptions } from './peer';

/**
 * Peers for the main process's modules in a unit test. The console's identity comes as a replica's does, ready made,
 * because an authority of its own takes seconds.
 */
export async function startFleet() {
  await database.init();
  const { identity, serverCertificate } = await smallAuthority();
  setMode('replica');
  installIdentity({ caCert: identity.caCert, syncCert: identity.cert, syncKey: identity.key });
  const peers: { stop(): Promise<void> }[] = [];

  async function start(kind: 'node' | 'l2', options: PeerOptions = {}) {
    const peer = await startPeer(kind, await serverCertificate(options.host ?? '127.0.0.1'), options);
    peers.push(peer);
    return peer;
  }

  return {
    identity,
    serverCertificate,
    /** A node that the registry knows. */
    async startNode(id: number, options?: PeerOptions) {
      const peer = await start('node', options);
      database.insert('nodes', { id, type: '1', address: peer.address });
      return peer;
    },
    /** An L2 master that the settings name. */
    async startL2() {
      const peer = await start('l2');
      await setL2Config({ host: '127.0.0.1', mtlsPort: peer.port, agentPort: peer.port });
      return peer;
    },
    async stop(): Promise<void> {
      await Promise.all(peers.map((peer) => peer.stop()));
      database.close();
    },
  };
}
