/*
 * Forwards bytes both ways between each client and a connection of its own to the server,
 * optionally with a delay. Each pair of sockets shares a `link`, which falls silent in both
 * directions at once. The planned fault is shared by all connections: whichever one exceeds its
 * byte budget is struck, and the plan is then used up.
 */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';

type Fault = 'cut' | 'silence';

/** A TCP link to a server on loopback, which can be long, break or fall silent. */
export async function startRelay(serverPort: number, { roundTrip = 0 } = {}) {
  const clients = new Set<Socket>();
  let accepted = 0;
  let planned: { fault: Fault; bytesLeft: number; reached: () => void } | undefined;

  // Half the round trip for each direction: 100 delays every piece by 50 ms. With 0 the step runs
  // at once, without a timer.
  const later = (step: () => void) => (roundTrip ? setTimeout(step, roundTrip / 2) : step());

  function pass(from: Socket, to: Socket, link: { isSilent: boolean }): void {
    from.setNoDelay(true).on('error', () => {});
    // The end takes the same delay as the data, so pieces already under way arrive before it.
    from.on('close', () => later(() => to.end()));
    from.on('data', (piece) => {
      if (link.isSilent) return;
      // Both directions draw on the same budget. With 10 bytes left, pieces of 6 and 4 pass, and
      // the next one is dropped whole and sets off the fault.
      if (!planned || (planned.bytesLeft -= piece.length) >= 0) return void later(() => to.write(piece));
      link.isSilent = true;
      if (planned.fault === 'cut') [from, to].forEach((socket) => socket.destroy());
      planned.reached();
      planned = undefined;
    });
  }

  const relay = createServer((client) => {
    const server = connect(serverPort, '127.0.0.1');
    const link = { isSilent: false };
    accepted++;
    clients.add(client.on('close', () => clients.delete(client)));
    pass(client, server, link);
    pass(server, client, link);
  }).listen(0, '127.0.0.1');
  await once(relay, 'listening');

  return {
    port: (relay.address() as AddressInfo).port,
    accepted: () => accepted,
    openConnections: () => clients.size,
    /** Strikes the connection that carries more than so many further bytes, and settles then. */
    failAfter: (bytesLeft: number, fault: Fault) =>
      new Promise<void>((reached) => (planned = { fault, bytesLeft, reached })),
    async stop(): Promise<void> {
      // A closing server waits for its open connections, so without this `close` might not come.
      clients.forEach((client) => client.destroy());
      await once(relay.close(), 'close');
    },
  };
}

export type Relay = Awaited<ReturnType<typeof startRelay>>;
