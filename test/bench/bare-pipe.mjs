// The least that a forward can do, as a measure for Relayline: a connection to the agent for each local one, piped both ways.
import { once } from 'node:events';
import { request } from 'node:https';
import { createServer } from 'node:net';
import { connect } from 'node:tls';

/** @typedef {import('node:net').Socket} Socket */

/** @param {() => Promise<Socket>} open */
async function pipeTo(open) {
  const server = createServer({ pauseOnConnect: true, allowHalfOpen: true, noDelay: true }, async (local) => {
    const upstream = await open();
    local.on('error', () => upstream.destroy());
    upstream.on('error', () => local.destroy());
    local.pipe(upstream.setNoDelay(true)).pipe(local);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return /** @type {import('node:net').AddressInfo} */ (server.address()).port;
}

process.once('message', async (/** @type {{ host: string, port: number }} */ agent) => {
  const headers = { connection: 'upgrade', upgrade: 'x-relayline-tunnel' };
  const upgrade = () => request({ ...agent, path: '/relayline/tunnel', headers, agent: false }).end();
  process.send?.({
    tunnel: await pipeTo(async () => (await once(upgrade(), 'upgrade'))[1]),
    // Its client names the agent's proxy path itself, so that the agent has the same work as for the console.
    proxy: await pipeTo(async () => connect(agent)),
  });
});
process.on('disconnect', () => process.exit());
