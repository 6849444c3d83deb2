import type { EventName, MessageName, RequestName, SignatureOf } from './channels';
import type { EventMethodName, MethodName } from './names';

type Call<C extends RequestName | MessageName> = Parameters<SignatureOf<C>>;

/** The one object through which a window's page reaches the main process. */
export type Api = {
  [C in RequestName as MethodName<C>]: (...args: Call<C>) => Promise<Awaited<ReturnType<SignatureOf<C>>>>;
} & {
  [C in MessageName as MethodName<C>]: (...args: Call<C>) => void;
} & {
  /** Returns a function that removes just this listener. */
  [C in EventName as EventMethodName<C, 'on'>]: (listener: SignatureOf<C>) => () => void;
} & {
  /** Removes every listener of the event in this window. */
  [C in EventName as EventMethodName<C, 'off'>]: () => void;
} & {
  /** The full local path of a dropped or chosen file; empty when it has none. */
  getDroppedPath: (file: unknown) => string;
};
