import type { Client, ServerHostKeyAlgorithm } from 'ssh2';
import { reasonOf } from '../core/reason';
import { checkHostKey, knownKeyTypes } from './known-hosts';
import { loginMethods, NOT_ACCEPTED } from './login';
import { usablePrivateKey } from './private-key';

export interface SshTarget {
  host: string;
  port: number;
  username: string;
  /** Empty without one. */
  password: string;
  /** PEM; used in place of the password unless empty. */
  privateKey: string;
}

/** Connecting, agreeing on keys and logging in together. */
const READY_TIMEOUT_MS = 15_000;
/** A host that misses three probes in a row is given up. */
const KEEP_ALIVE = { keepaliveInterval: 15_000, keepaliveCountMax: 3 };

/** The signature algorithms behind the types of host keys. */
const HOST_KEY_ALGORITHMS: Record<string, ServerHostKeyAlgorithm[]> = {
  'ssh-ed25519': ['ssh-ed25519'],
  'ecdsa-sha2-nistp256': ['ecdsa-sha2-nistp256'],
  'ecdsa-sha2-nistp384': ['ecdsa-sha2-nistp384'],
  'ecdsa-sha2-nistp521': ['ecdsa-sha2-nistp521'],
  'ssh-rsa': ['rsa-sha2-512', 'rsa-sha2-256'],
};

const REASONS: Record<string, string> = {
  'client-authentication': NOT_ACCEPTED,
  'client-timeout': '连接超时',
};

type SshError = NodeJS.ErrnoException & { level?: string };

/** The client gives unanswered probes the level of a login that takes too long; the system may give up before it. */
const fellSilent = ({ message, code, syscall }: SshError) =>
  message === 'Keepalive timeout' || (code === 'ETIMEDOUT' && (syscall === 'read' || syscall === 'write'));

/** A failure of a connection in the operator's language, with the client's own words. */
export function sshFailure(error: SshError): Error {
  const reason = fellSilent(error) ? '主机不再响应，连接已断开' : REASONS[error.level ?? ''];
  return new Error(reason ? `${reason}（${error.message}）` : reasonOf(error), { cause: error });
}

/** What to say of a connection that has closed without a reason. */
export const sshClosed = () => new Error('SSH 连接已断开');

/**
 * Logs in to a host that shows a key it is known by. The signal closes the connection at any time, also while it is
 * being made. The caller ends the connection and watches its `close`.
 */
export async function connectSsh(target: SshTarget, signal?: AbortSignal): Promise<Client> {
  const { host, port, username, password, privateKey } = target;
  // A host has several keys: asked for the known one first, it gives no false alarm with another.
  const known = knownKeyTypes(host, port).flatMap((type) => HOST_KEY_ALGORITHMS[type] ?? []);

  const { default: ssh } = await import('ssh2');
  signal?.throwIfAborted();
  const key = privateKey && usablePrivateKey(privateKey, ssh.utils.parseKey);
  const client = new ssh.Client();
  return new Promise((resolve, reject) => {
    let refusal: Error | undefined;
    const fail = (reason: Error) => {
      reject(reason);
      client.destroy();
    };
    const abort = () => fail(signal!.reason as Error);
    signal?.addEventListener('abort', abort);
    client.on('ready', () => resolve(client));
    // Stays for the connection's life: without a listener a later failure would end the program.
    client.on('error', (error) => reject(refusal ?? sshFailure(error)));
    client.on('close', () => {
      signal?.removeEventListener('abort', abort);
      reject(sshClosed());
    });
    client.connect({
      host,
      port,
      username,
      ...(key ? { privateKey: key } : password && { password }),
      tryKeyboard: true,
      authHandler: loginMethods(client, target, fail),
      readyTimeout: READY_TIMEOUT_MS,
      ...KEEP_ALIVE,
      algorithms: { serverHostKey: { remove: known, prepend: known, append: [] } },
      hostVerifier: (key: Buffer) => {
        try {
          checkHostKey(host, port, key);
          return true;
        } catch (error) {
          refusal = error as Error;
          return false;
        }
      },
    });
    // Keystrokes and small SFTP requests must not wait for a full packet.
    client.setNoDelay(true);
  });
}
