import { event, eventEnd, message } from './declare';

/** The most columns, and the most rows. */
export const TERM_DIMENSION_MAX = 500;
/** The largest piece of input; a larger one is dropped. */
export const TERM_DATA_MAX_BYTES = 64 * 1024;
export const DEFAULT_TERM_SIZE = { cols: 80, rows: 24 };

export interface SshTermRequest {
  credentialId: number;
  cols?: number;
  rows?: number;
  /** Comes back with "connected" and "error", and with a "close" that comes before "connected". */
  token?: string;
}

export type SshTermEvent = { token?: string } & (
  | { event: 'connected'; connId: string; host: string; username: string }
  /** `data` is the base64 text of the bytes. */
  | { event: 'data'; connId: string; data: string }
  | { event: 'close'; connId: string }
  /** A refused request has no `connId`, and no "close" follows. */
  | { event: 'error'; connId?: string; message: string }
);

export const sshTerm = {
  sshTermOpen: message<(request: SshTermRequest) => void>('ssh:term:open'),
  sshTermData: message<(connId: string, data: string | Uint8Array) => void>('ssh:term:data'),
  sshTermResize: message<(connId: string, cols: number, rows: number) => void>('ssh:term:resize'),
  sshTermClose: message<(connId: string) => void>('ssh:term:close'),
  /** Goes only to the page that opened the session. The shell waits for a listener that returns a promise. */
  sshTermOnEvent: event<(event: SshTermEvent) => void>('ssh:term:event'),
  sshTermOffEvent: eventEnd('ssh:term:event'),
};
