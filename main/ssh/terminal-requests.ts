import type { WebContents } from 'electron';
import { sshTerm, DEFAULT_TERM_SIZE, TERM_DATA_MAX_BYTES, TERM_DIMENSION_MAX } from '@bridge/ssh-term';
import { membersOf } from '../core/checks';
import { listen, textOf } from '../core/ipc';
import { validateCredentialId } from '../credential/checks';
import { openSshCredential, SHELL_TYPES } from './target';
import { cleanupSession, countSessions, openSession, sendEvent, sessionOf } from './terminal-sessions';

const TERM_DIMENSION_MIN = 1;
const MAX_ACTIVE_SESSIONS = 20;

const isDimension = (value: number) =>
  Number.isInteger(value) && value >= TERM_DIMENSION_MIN && value <= TERM_DIMENSION_MAX;

function validateDimension(value: unknown, fieldName: string): number {
  const dimension = Number(value);
  if (isDimension(dimension)) return dimension;
  throw new Error(
    Number.isInteger(dimension) && dimension > TERM_DIMENSION_MAX
      ? `${fieldName} 不能超过 ${TERM_DIMENSION_MAX}`
      : `${fieldName} 必须是不小于 ${TERM_DIMENSION_MIN} 的整数`,
  );
}

const resolveSshConfig = (credentialId: number) =>
  openSshCredential(credentialId, SHELL_TYPES, { wrongType: '该凭证类型不支持 SSH 终端' }).target;

function open(page: WebContents, request: unknown): Promise<void> | void {
  const fields = membersOf(request);
  const { cols = DEFAULT_TERM_SIZE.cols, rows = DEFAULT_TERM_SIZE.rows } = fields;
  const token = typeof fields.token === 'string' ? fields.token : undefined;
  try {
    const credentialId = validateCredentialId(fields.credentialId);
    const size = { cols: validateDimension(cols, 'cols'), rows: validateDimension(rows, 'rows') };
    if (countSessions() >= MAX_ACTIVE_SESSIONS)
      throw new Error(`活跃终端会话数已达上限（${MAX_ACTIVE_SESSIONS}），请先关闭部分会话`);
    return openSession(page, resolveSshConfig(credentialId), size, token);
  } catch (error) {
    sendEvent(page, { event: 'error', message: textOf(error, '连接失败'), token });
  }
}

function write(page: WebContents, connId: unknown, data: unknown): void {
  if (typeof data !== 'string' && !(data instanceof Uint8Array)) return;
  const channel = sessionOf(page, connId)?.channel;
  // A shell that has exited keeps its session until the last of its output is shown.
  if (channel?.writable && Buffer.byteLength(data) <= TERM_DATA_MAX_BYTES) channel.write(data);
}

function resize(page: WebContents, connId: unknown, columns: unknown, lines: unknown): void {
  const [cols, rows] = [Number(columns), Number(lines)];
  if (isDimension(cols) && isDimension(rows)) sessionOf(page, connId)?.channel?.setWindow(rows, cols, 0, 0);
}

function close(page: WebContents, connId: unknown): void {
  const session = sessionOf(page, connId);
  if (session) cleanupSession(session.connId);
}

export function registerSshTerminalIpc(): void {
  listen(sshTerm.sshTermOpen, open);
  listen(sshTerm.sshTermData, write);
  listen(sshTerm.sshTermResize, resize);
  listen(sshTerm.sshTermClose, close);
}
