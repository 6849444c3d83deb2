import { event, eventEnd, message, request } from './declare';
import type { Json } from './json';

export interface HttpForwardOptions {
  /** GET without one. */
  method?: string;
  /** May carry a query. */
  path?: string;
  headers?: Record<string, string>;
  /** Bytes and texts go as they are, an object as its JSON text. */
  body?: Uint8Array | string | object | null;
  /** Milliseconds that the connection may stay idle. */
  timeout?: number;
}

/** Names in lower case. */
export type HttpHeaders = Record<string, string | string[] | undefined>;

/** A reply of whatever status. */
export interface TransportResult<Body = unknown> {
  status: number;
  headers: HttpHeaders;
  /** The parsed value of a JSON reply, the base64 text of any other. */
  body: Body;
  /** The text of a long JSON reply, in place of its value. */
  json?: Json<Body>;
}

export interface UploadFileOptions {
  localPath: string;
  /** The folder on the node. */
  path?: string;
  name: string;
}

export interface UploadProgressEvent {
  /** 0 to 100; -1 while the size is unknown. */
  pct: number;
  msg: string;
}

export type TransportWsEvent = { connId: number } & (
  | { event: 'created'; nodeId: number; subpath: string }
  | { event: 'open' }
  | { event: 'message'; data: string }
  | { event: 'close'; code: number; reason: string }
  | { event: 'error'; message: string }
);

export const transport = {
  transportHttp: request<(nodeId: number, options?: HttpForwardOptions) => TransportResult>('transport:http'),
  /** The connection's id comes with its first event, "created". */
  wsOpen: message<(nodeId: number, subpath?: string) => void>('transport:ws:open'),
  wsSend: message<(connId: number, data: unknown) => void>('transport:ws:send'),
  wsClose: message<(connId: number) => void>('transport:ws:close'),
  wsOnEvent: event<(event: TransportWsEvent) => void>('transport:ws:event'),
  wsOffEvent: eventEnd('transport:ws:event'),
};

export const upload = {
  /** Returns what the node said. One upload runs at a time. */
  uploadFile: request<(nodeId: number, options: UploadFileOptions) => Record<string, unknown>>('upload:file'),
  /** Whether an upload was running. */
  uploadCancel: request<() => boolean>('upload:cancel'),
  uploadOnProgress: event<(progress: UploadProgressEvent) => void>('upload:file:progress'),
  uploadOffProgress: eventEnd('upload:file:progress'),
};
