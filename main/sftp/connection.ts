import type { Client, SFTPWrapper } from 'ssh2';
import { outsideReason, translated } from '../core/reason';
import { connectSsh, sshClosed, sshFailure, type SshTarget } from '../ssh/connect';
import { openSshCredential } from '../ssh/target';
import { wrapChannel, type Ask, type SftpChannel } from './channel';

const SUPPORTED_TYPES = ['ssh', 'ssh-sftp'];
/** Up to the open SFTP channel. */
const CONNECT_TIMEOUT_MS = 15_000;

export interface Sftp extends SftpChannel {
  /** Another channel on the same connection, opened once; none where the server refuses it. */
  secondChannel(): Promise<SftpChannel | undefined>;
}

export interface SftpOptions {
  /** Ends the connection at once. */
  signal?: AbortSignal;
  /** Fails a request that has no reply after so many milliseconds. */
  idleLimit?: number;
}

function resolveSshConfig(credentialId: number): SshTarget {
  const { target, config } = openSshCredential(credentialId, SUPPORTED_TYPES, {
    wrongType: '该凭证类型不支持 SFTP',
  });
  return config.authMethod === 'key' ? target : { ...target, privateKey: '' };
}

/** Puts a text before the message of a failure. */
export const failWith =
  (text: string) =>
  (error: unknown): never => {
    throw new Error(`${text}: ${outsideReason(error)}`, { cause: error });
  };

/** Requests over a connection. One that fails with the connection says why that ended, which the client does not. */
function askOver(client: Client, idleLimit?: number): Ask {
  let lost: Error | undefined;
  client.on('error', (error) => (lost ??= sshFailure(error)));
  client.on('close', () => (lost ??= sshClosed()));
  return (send) =>
    new Promise((resolve, reject) => {
      const giveUp = () => reject(new Error(`对方 ${idleLimit! / 1000} 秒没有响应`));
      const timer = idleLimit ? setTimeout(giveUp, idleLimit) : undefined;
      send((error, reply) => {
        clearTimeout(timer);
        if (error) reject(lost ?? error);
        else resolve(reply!);
      });
    });
}

async function openChannel(client: Client, ask: Ask): Promise<SftpChannel> {
  const sftp = await ask<SFTPWrapper>((done) => client.sftp(done));
  // A malformed reply ends the connection, whose listeners take the reason.
  sftp.on('error', (error: Error) => client.emit('error', error));
  return wrapChannel(sftp, ask);
}

async function connectSftp(target: SshTarget, signal: AbortSignal, idleLimit?: number) {
  const client = await connectSsh(target, signal).catch(failWith('SSH 连接失败'));
  const ask = askOver(client, idleLimit);
  const channel = await openChannel(client, ask).catch(failWith('获取 SFTP 会话失败'));
  let second: Promise<SftpChannel | undefined> | undefined;
  const secondChannel = () => (second ??= openChannel(client, ask).catch(() => undefined));
  return { client, sftp: { ...channel, secondChannel } };
}

/** Runs the work on a connection of its own, which ends with it. */
export async function withSftp<Result>(
  credentialId: number,
  work: (sftp: Sftp) => Promise<Result>,
  { signal, idleLimit }: SftpOptions = {},
): Promise<Result> {
  const target = resolveSshConfig(credentialId);
  signal?.throwIfAborted();
  const connection = new AbortController();
  const cut = () => connection.abort();
  signal?.addEventListener('abort', cut);
  const timer = setTimeout(() => connection.abort(new Error('SSH 连接超时')), CONNECT_TIMEOUT_MS);
  try {
    const { client, sftp } = await connectSftp(target, connection.signal, idleLimit);
    clearTimeout(timer);
    const result = await work(sftp);
    client.end();
    return result;
  } catch (error) {
    const reason: unknown = connection.signal.reason ?? error;
    // A polite end would wait for a server that may be silent.
    cut();
    throw translated(reason);
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cut);
  }
}
