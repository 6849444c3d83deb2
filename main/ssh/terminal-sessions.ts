import { randomUUID } from 'node:crypto';
import type { WebContents } from 'electron';
import type { Client, ClientChannel, TerminalModes } from 'ssh2';
import { sshTerm, type SshTermEvent } from '@bridge/ssh-term';
import { openFlow } from '../core/flow';
import { messageOf, tell } from '../core/ipc';
import { logger } from '../core/logger';
import { watchPageEnd } from '../core/page-end';
import { connectSsh, sshClosed, sshFailure, type SshTarget } from './connect';

export const LOG_TITLE = 'SSH终端';

export interface TermSize {
  cols: number;
  rows: number;
}

interface SshTermSession {
  connId: string;
  owner: WebContents;
  token?: string;
  /** `user@host` */
  label: string;
  /** Gives up a connection that is still being made. */
  attempt: AbortController;
  client?: Client;
  channel?: ClientChannel;
  endFlow?: () => void;
}

/** Each way in which a session fails: how its log entry begins, and how the operator's message does. */
const FAILURES = {
  connection: { logged: '连接失败', shown: 'SSH 连接失败: ' },
  shell: { logged: 'Shell 启动失败', shown: '启动 shell 失败: ' },
  channel: { logged: '流错误', shown: '' },
};

/** From the request on, so that those still connecting count. */
const activeSessions = new Map<string, SshTermSession>();

export const countSessions = () => activeSessions.size;

/** A session, but only for the page that opened it. */
export function sessionOf(page: WebContents, connId: unknown): SshTermSession | undefined {
  const session = activeSessions.get(connId as string);
  return session?.owner === page ? session : undefined;
}

export const sendEvent = (page: WebContents, event: SshTermEvent) =>
  tell(page, sshTerm.sshTermOnEvent, event);

/** Ends a session, once: its page gets the output so far, the error message if there is one, and then "close". */
export function cleanupSession(connId: string, message?: string): void {
  const session = activeSessions.get(connId);
  if (!session) return;
  activeSessions.delete(connId);
  const { owner, token, attempt, client, channel, endFlow } = session;
  endFlow?.();
  if (message !== undefined) sendEvent(owner, { event: 'error', connId, message, token });
  sendEvent(owner, channel ? { event: 'close', connId } : { event: 'close', connId, token });

  if (!client) return attempt.abort();
  try {
    channel?.close();
    client.end();
  } catch {
    client.destroy();
  }
}

export function closeAllSshTerminals(): void {
  for (const connId of activeSessions.keys()) cleanupSession(connId);
}

const watch = watchPageEnd((page) => {
  for (const { connId, owner } of activeSessions.values()) if (owner === page) cleanupSession(connId);
});

const hasEnded = ({ connId }: SshTermSession) => !activeSessions.has(connId);

function fail(session: SshTermSession, failure: keyof typeof FAILURES, error: unknown): void {
  if (hasEnded(session)) return;
  const { logged, shown } = FAILURES[failure];
  logger.error(LOG_TITLE, `${logged}: ${session.label} - ${messageOf(error)}`);
  cleanupSession(session.connId, shown + messageOf(error));
}

/** IUTF8, which the client has no name for: while a program reads, the host's terminal deletes whole characters. */
const TERMINAL_MODES = Buffer.from([42, 0, 0, 0, 1, 0]) as TerminalModes;

const requestShell = (client: Client, size: TermSize, env?: NodeJS.ProcessEnv) =>
  new Promise<ClientChannel>((resolve, reject) => {
    client.shell({ term: 'xterm-256color', modes: TERMINAL_MODES, ...size }, { env }, (error, channel) =>
      error ? reject(error) : resolve(channel),
    );
  });

/**
 * Without a locale a shell takes Chinese apart. Debian and its kin may leave one out; they all have this one, and prefer
 * any that the server's own files name. Other systems set theirs unless one is asked for, and CentOS 7 lacks this one.
 * The field with the server's name is private to the client: without it nothing is asked for.
 */
function missingLocale(client: Client): NodeJS.ProcessEnv | undefined {
  const { _protocol: protocol } = client as { _protocol?: { _remoteIdentRaw?: Buffer } };
  return /Debian|Ubuntu|Raspbian/.test(String(protocol?._remoteIdentRaw)) ? { LANG: 'C.UTF-8' } : undefined;
}

function openShell(client: Client, size: TermSize): Promise<ClientChannel> {
  const env = missingLocale(client);
  const plain = () => requestShell(client, size);
  if (!env) return plain();
  // To refuse the variable ends the shell, too. A server with room for one may answer the next before it has ended that.
  return requestShell(client, size, env).catch(plain).catch(plain);
}

/**
 * The client lets a paused channel fill up with 2 MB, on top of the 2 MB that it has already allowed the server to send,
 * and has no option for it. All of that is drawn before the answer to Ctrl-C. The field is private to Node's streams:
 * without it the shell works the same, and only answers later in a flood.
 */
function holdBackLess(channel: ClientChannel): void {
  const state = (channel as { _readableState?: object })._readableState;
  if (state) Reflect.set(state, 'highWaterMark', 64 * 1024);
}

function relayOutput(session: SshTermSession, channel: ClientChannel): void {
  const { connId, owner } = session;
  const streams = [channel, channel.stderr];
  const output = openFlow(owner, sshTerm.sshTermOnEvent, {
    pause: () => streams.forEach((stream) => stream.pause()),
    resume: () => streams.forEach((stream) => stream.resume()),
  });
  session.endFlow = output.end;
  holdBackLess(channel);
  for (const stream of streams)
    stream.on('data', (piece: Buffer) => {
      if (hasEnded(session)) return;
      output.tell(piece.length, { event: 'data', connId, data: piece.toString('base64') });
    });
  channel.on('error', (error: Error) => fail(session, 'channel', error));
  // Also follows the connection's own close, but only after the output that was still held back.
  channel.on('close', () => cleanupSession(connId));
}

/** Opens a shell for a page, which learns of all that follows through events. */
export async function openSession(owner: WebContents, target: SshTarget, size: TermSize, token?: string) {
  const { host, port, username } = target;
  const connId = randomUUID();
  const attempt = new AbortController();
  const session: SshTermSession = { connId, owner, token, label: `${username}@${host}`, attempt };
  activeSessions.set(connId, session);
  watch(owner);

  try {
    const client = await connectSsh(target, attempt.signal);
    session.client = client.on('error', (error) => fail(session, 'connection', sshFailure(error)));
    client.on('close', () => {
      if (!session.channel) fail(session, 'shell', sshClosed());
    });
    session.channel = await openShell(client, size);
  } catch (error) {
    return fail(session, session.client ? 'shell' : 'connection', error);
  }
  if (hasEnded(session)) return;
  logger.info(LOG_TITLE, `连接成功: ${session.label}:${port}`);
  sendEvent(owner, { event: 'connected', connId, host, username, token });
  relayOutput(session, session.channel);
}
