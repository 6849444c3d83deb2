import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** An S3 server on loopback with one empty bucket; `config` is what a credential says of it. */
export async function startS3(bucket = 'fleet') {
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-s3-'));
  const server = fork(new URL('s3-server.mjs', import.meta.url), [folder, bucket], {
    // Its continuation tokens use a cipher that Node no longer offers by itself.
    execArgv: ['--openssl-legacy-provider', '--no-warnings'],
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  const gone = once(server, 'exit');
  const [port] = await Promise.race([once(server, 'message'), gone]);
  if (server.exitCode !== null) throw new Error('s3rver did not start');
  return {
    config: {
      endpoint: `http://127.0.0.1:${port}`,
      region: 'us-east-1',
      accessKeyId: 'S3RVER',
      secretAccessKey: 'S3RVER',
      bucket,
      forcePathStyle: true,
    },
    async stop() {
      server.kill();
      await gone;
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
