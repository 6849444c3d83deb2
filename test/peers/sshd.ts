import { execFileSync } from 'node:child_process';
import { appendFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';
import { freePort } from './port';
import { startServer } from './server';

export interface SshdOptions {
  /** The place of a server that was stopped, which the new one takes with a host key of its own. */
  port?: number;
  hostKeyTypes?: ('ed25519' | 'ecdsa' | 'rsa')[];
  /** Further lines of its configuration. */
  settings?: string[];
  /** Scripts that its commands find in place of this machine's programs, by name. */
  programs?: Record<string, string>;
}

export const SSHD = '/usr/sbin/sshd';

/** OpenSSH's server on loopback, with commands and SFTP for this user; `config` is what a credential says of it. */
export async function startSshd(options: SshdOptions = {}) {
  const { port, hostKeyTypes = ['ed25519'], settings = [], programs = {} } = options;
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-sshd-'));
  for (const [name, script] of Object.entries(programs))
    writeFileSync(join(folder, name), `#!/bin/bash\n${script}\n`, { mode: 0o755 });
  const usedPort = port ?? (await freePort());
  const { username } = userInfo();
  const createKey = (name: string, type: string) =>
    execFileSync('ssh-keygen', ['-q', '-t', type, '-N', '', '-f', join(folder, name)]);
  for (const type of hostKeyTypes) createKey(`host_${type}`, type);
  createKey('login', 'ed25519');
  writeFileSync(
    join(folder, 'config'),
    [
      `ListenAddress 127.0.0.1:${usedPort}`,
      ...hostKeyTypes.map((type) => `HostKey ${folder}/host_${type}`),
      `AuthorizedKeysFile ${folder}/login.pub`,
      'PidFile none',
      'StrictModes no',
      'UsePAM no',
      'PasswordAuthentication no',
      'PermitRootLogin yes',
      'MaxStartups 100',
      'LogLevel DEBUG',
      'Subsystem sftp internal-sftp',
      ...(options.programs ? [`SetEnv PATH=${folder}:${process.env.PATH}`] : []),
      ...settings,
    ].join('\n'),
  );
  // Started by root, the server asks for this place to lock itself into.
  if (process.getuid?.() === 0) mkdirSync('/run/sshd', { recursive: true });

  const log = join(folder, 'log');
  const server = await startServer(SSHD, ['-D', '-f', join(folder, 'config'), '-E', log], usedPort, log);
  return {
    config: {
      host: '127.0.0.1',
      port: usedPort,
      username,
      authMethod: 'key',
      privateKey: readFileSync(join(folder, 'login'), 'utf8'),
    },
    /** Lets another key log in, given as a line of `authorized_keys`. */
    authorize: (publicKey: string) => appendFileSync(join(folder, 'login.pub'), `${publicKey}\n`),
    hostKeys: hostKeyTypes.map((type) => join(folder, `host_${type}.pub`)),
    log: () => readFileSync(log, 'utf8'),
    async stop() {
      await server.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
