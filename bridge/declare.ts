/**
 * A channel is declared once, as a member of its family's object, with the types of what crosses it.
 * The page's `api`, its type, the main process's registration and the test that the table is whole follow.
 */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- any signature is a channel's
export type Signature = (...args: any[]) => unknown;

export interface RequestChannel<F extends Signature = Signature> {
  kind: 'request';
  /** Exists for the compiler only. */
  signature?: F;
}
export interface MessageChannel<F extends Signature = Signature> {
  kind: 'message';
  signature?: F;
}
export interface EventChannel<F extends Signature = Signature> {
  kind: 'event';
  signature?: F;
}
export type Channel = RequestChannel | MessageChannel | EventChannel;

/** A window sends a request and gets the handler's result. */
export const request = <F extends Signature>(): RequestChannel<F> => ({ kind: 'request' });
/** A window sends a message; no result and no failure ever comes back. */
export const message = <F extends Signature>(): MessageChannel<F> => ({ kind: 'message' });
/** The main process sends an event to a window. The signature is the listener's. */
export const event = <F extends Signature>(): EventChannel<F> => ({ kind: 'event' });
