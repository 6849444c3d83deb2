/**
 * A channel is declared once, as a member of its family's object: under the name of the page's method, with the types
 * of what crosses it. Pages call `api.nodeList`, and the main process serves it with `handle(node.nodeList, …)`.
 */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- any signature is a channel's
export type Signature = (...args: any[]) => unknown;

interface Declared<Kind extends string, F extends Signature> {
  kind: Kind;
  channel: string;
  /** Exists for the compiler only. */
  signature?: F;
}
export type RequestChannel<F extends Signature = Signature> = Declared<'request', F>;
export type MessageChannel<F extends Signature = Signature> = Declared<'message', F>;
export type EventChannel<F extends Signature = Signature> = Declared<'event', F>;
export type EventEndChannel = Declared<'eventEnd', () => void>;
export type Channel = RequestChannel | MessageChannel | EventChannel | EventEndChannel;
/** A method that needs no channel: the preload script answers it in the page. */
export interface LocalFunction<F extends Signature = Signature> {
  kind: 'local';
  signature?: F;
}

/** A window sends a request and gets the handler's result. */
export const request = <F extends Signature>(channel: string): RequestChannel<F> => ({
  kind: 'request',
  channel,
});
/** A window sends a message; no result and no failure ever comes back. */
export const message = <F extends Signature>(channel: string): MessageChannel<F> => ({
  kind: 'message',
  channel,
});
/** The main process sends an event to a window. The signature is the listener's. */
export const event = <F extends Signature>(channel: string): EventChannel<F> => ({ kind: 'event', channel });
/** Removes every listener of an event in the window that calls it. */
export const eventEnd = (channel: string): EventEndChannel => ({ kind: 'eventEnd', channel });
export const local = <F extends Signature>(): LocalFunction<F> => ({ kind: 'local' });
