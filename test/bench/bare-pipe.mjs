// The least that a forward can do, as a measure for Relayline: one tunnel for each connection, piped both ways.
import { request } from 'node:https';
import { createServer } from 'node:net';

process.once('message', (/** @type {import('node:https').RequestOptions} */ agent) => {
  const headers = { connection: 'upgrade', upgrade: 'x-relayline-tunnel' };
  const server = createServer({ pauseOnConnect: true, allowHalfOpen: true, noDelay: true }, (local) => {
    const upgrade = request({ ...agent, path: '/relayline/tunnel', headers, agent: false }).end();
    upgrade.on('upgrade', (_reply, upstream) => {
      local.on('error', () => upstream.destroy());
      upstream.on('error', () => local.destroy());
      local.pipe(upstream.setNoDelay(true)).pipe(local);
    });
  });
  server.listen(0, '127.0.0.1', () => process.send?.(server.address()));
});
process.on('disconnect', () => process.exit());
