/// <reference lib="dom" />
// The preload script shares the page's world here, so nothing would have to be copied. It is copied all the same:
// what Electron cannot take from a page (above all a reactive proxy) has to fail here too, and at the same moment.

export function cloned<Value>(value: Value): Value {
  try {
    return structuredClone(value);
  } catch {
    throw new Error('An object could not be cloned.');
  }
}

/** An argument of the page, or the result of one of its listeners, as the preload script receives it. */
function fromPage(value: unknown): unknown {
  if (typeof value === 'function') return (...args: unknown[]) => fromPage(value(...args));
  if (value instanceof Promise) return value.then(fromPage);
  if (value instanceof Blob || value instanceof Element) return value;
  return cloned(value);
}

function exposed(value: unknown): unknown {
  if (typeof value === 'function') return (...args: unknown[]) => value(...args.map(fromPage));
  if (value === null || typeof value !== 'object') return value;
  if (Array.isArray(value)) return Object.freeze(value.map(exposed));
  const members = Object.entries(value).map(([name, member]) => [name, exposed(member)]);
  return Object.freeze(Object.fromEntries(members));
}

export const contextBridge = {
  exposeInMainWorld(name: string, api: unknown) {
    if (name in window)
      throw new Error('Cannot bind an API on top of an existing property on the window object');
    Object.defineProperty(window, name, { value: exposed(api), enumerable: true });
  },
};
