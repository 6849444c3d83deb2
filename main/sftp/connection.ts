import type { Client, SFTPWrapper } from 'ssh2';
import { outsideReason, translated } from '../core/reason';
import { connectSsh, sshClosed, sshFailure, type SshTarget } from '../ssh/connect';
import { openSshCredential } from '../ssh/target';
import { wrapChannel, type Ask, type SftpChannel } from './channel';

const SUPPORTED_TYPES = ['ssh', 'ssh-sftp'];
/** Up to the open SFTP channel. */
const CONNECT_TIMEOUT_MS = 15_000;

export interface Sftp extends SftpChannel {
  /** What it has logged in with. */
  credentialId: number;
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

async function openChannel(client: Client, ask: Ask, onEnd = () => {}): Promise<SftpChannel> {
  const sftp = await ask<SFTPWrapper>((done) => client.sftp(done));
  sftp.on('end', onEnd);
  // A malformed reply ends the connection, whose listeners take the reason.
  sftp.on('error', (error: Error) => client.emit('error', error));
  return wrapChannel(sftp, ask);
}

async function connectSftp(credentialId: number, signal: AbortSignal, idleLimit?: number) {
  const client = await connectSsh(resolveSshConfig(credentialId), signal).catch(failWith('SSH 连接失败'));
  const ask = askOver(client, idleLimit);
  let isOpen = true;
  const onEnd = () => void (isOpen = false);
  const channel = await openChannel(client, ask, onEnd).catch(failWith('获取 SFTP 会话失败'));
  let second: Promise<SftpChannel | undefined> | undefined;
  const secondChannel = () => (second ??= openChannel(client, ask).catch(() => undefined));
  return { sftp: { ...channel, credentialId, secondChannel }, isOpen: () => isOpen, end: () => client.end() };
}

/** Runs one step of a task over its connection. */
export type OverSftp = <Result>(step: (sftp: Sftp) => Promise<Result>) => Promise<Result>;

/**
 * Gives the steps of a task one connection, since many hosts take only a few logins in a row. The first step makes it, a
 * later one makes it anew where it has closed, and it ends with the task.
 */
export async function shareSftp<Result>(
  credentialId: number,
  task: (overSftp: OverSftp) => Promise<Result>,
  { signal, idleLimit }: SftpOptions = {},
): Promise<Result> {
  const link = new AbortController();
  const cut = () => link.abort();
  signal?.addEventListener('abort', cut);

  async function connect() {
    signal?.throwIfAborted();
    const timer = setTimeout(() => link.abort(new Error('SSH 连接超时')), CONNECT_TIMEOUT_MS);
    return connectSftp(credentialId, link.signal, idleLimit).finally(() => clearTimeout(timer));
  }

  let connection: Awaited<ReturnType<typeof connect>> | undefined;
  try {
    const result = await task(async (step) => {
      if (!connection?.isOpen()) {
        connection?.end();
        connection = await connect();
      }
      return step(connection.sftp);
    });
    connection?.end();
    return result;
  } catch (error) {
    const reason: unknown = link.signal.reason ?? error;
    // A polite end would wait for a server that may be silent.
    cut();
    throw translated(reason);
  } finally {
    signal?.removeEventListener('abort', cut);
  }
}

/** Runs the work on a connection of its own, which ends with it. */
export const withSftp = <Result>(
  credentialId: number,
  work: (sftp: Sftp) => Promise<Result>,
  options?: SftpOptions,
): Promise<Result> => shareSftp(credentialId, (overSftp) => overSftp(work), options);
