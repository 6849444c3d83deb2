import type { channels } from './channels';
import type { EventChannel, EventEndChannel, LocalFunction, MessageChannel, RequestChannel } from './declare';

type Method<Declared> =
  Declared extends RequestChannel<infer F>
    ? (...args: Parameters<F>) => Promise<Awaited<ReturnType<F>>>
    : Declared extends MessageChannel<infer F>
      ? (...args: Parameters<F>) => void
      : Declared extends EventChannel<infer F>
        ? /** Returns a function that removes just this listener. */ (listener: F) => () => void
        : Declared extends EventEndChannel
          ? () => void
          : Declared extends LocalFunction<infer F>
            ? F
            : never;

/** The one object through which a window's page reaches the main process. */
export type Api = { [Name in keyof typeof channels]: Method<(typeof channels)[Name]> };
