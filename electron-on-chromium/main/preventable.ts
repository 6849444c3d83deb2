import type { EventEmitter } from 'node:events';

/** Tells an event's listeners and answers whether one of them prevented what is about to happen. */
export function isPrevented(
  emitter: EventEmitter,
  name: string,
  details: object = {},
  ...args: unknown[]
): boolean {
  const event = {
    ...details,
    defaultPrevented: false,
    preventDefault() {
      event.defaultPrevented = true;
    },
  };
  emitter.emit(name, event, ...args);
  return event.defaultPrevented;
}
