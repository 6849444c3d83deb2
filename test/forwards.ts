/*
 * Sets up what unit tests of port forwards share and registers the hooks that keep it fresh. The
 * fleet and the request handlers last for all tests of the calling file, while node 1 and the log
 * are replaced before each test and the forwards are stopped after it.
 */
import type { Server } from 'node:net';
import { afterAll, afterEach, beforeAll, beforeEach, vi } from 'vitest';
import type { RelaylineMode } from '@bridge/relayline';
import { installIdentity } from '../main/certificate/replica-identity';
import { database } from '../main/core/database';
import { logger } from '../main/core/logger';
import { relaylineManager } from '../main/relayline/manager';
import { registerRelaylineIpc } from '../main/relayline/requests';
import { startFleet } from './peers/fleet/in-process';
import type { FleetPeer } from './peers/fleet/peer';
import { serve } from './peers/loopback';
import { freePort } from './peers/port';
import { request } from './request';

/** For the unit tests of Relayline: each gets a new node 1 and a log of its own failures. */
export function withForwards() {
  // Returned before any hook has run, with placeholders inside. Tests must read fleet, node and
  // log from this object when they run; a copy taken earlier would keep the placeholder.
  const world = {
    fleet: {} as Awaited<ReturnType<typeof startFleet>>,
    node: {} as FleetPeer,
    /** Errors and warnings. */
    log: [] as string[],
    /** Starts a forward to the service, which the whitelist allows. */
    async forward(mode: RelaylineMode, service: Server) {
      const remotePort = await serve(service);
      // Without this entry for the port, the node would not let the forward through.
      world.node.relayline.allow(remotePort);
      const localPort = await freePort();
      await request('relaylineStart', { localPort, nodeId: 1, remotePort, mode });
      return { localPort, remotePort };
    },
  };

  beforeAll(async () => {
    world.fleet = await startFleet();
    registerRelaylineIpc();
    // Reads world.log at the time of the call, so messages land in the current test's array.
    for (const level of ['error', 'warning'] as const)
      vi.spyOn(logger, level).mockImplementation((_title, text) => String(world.log.push(text!)));
  });
  beforeEach(async () => {
    const { caCert, cert, key } = world.fleet.identity;
    installIdentity({ caCert, syncCert: cert, syncKey: key });
    // The database outlives a test, so the previous node 1 is removed before a new one takes its
    // number.
    database.delete('nodes', 1);
    world.node = await world.fleet.startNode(1);
    world.log = [];
  });
  afterEach(() => relaylineManager.stopAll());
  afterAll(() => world.fleet.stop());
  return world;
}
