import { EventEmitter, once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';

/** What goes wrong on a path and below it. */
export interface Fault {
  /** Milliseconds before the reply. */
  delay?: number;
  /** Set by `hold`. */
  gate?: Gate;
  /** Refuses with this message. */
  refuse?: string;
  /** The status of a refusal. */
  status?: number;
  /** Ends the connection in the middle of the reply. */
  cut?: boolean;
  /** Replies like an old agent that does not know the path. */
  missing?: boolean;
}

/** Keeps requests waiting until a test lets them through. */
function createGate() {
  const events = new EventEmitter().setMaxListeners(0);
  const reached = once(events, 'reached');
  const opened = once(events, 'opened');
  const replies: Promise<void>[] = [];
  return {
    /** Resolves when the first request waits. */
    reached,
    pass(reply: () => Promise<void>): Promise<void> {
      const passed = opened.then(reply);
      replies.push(passed);
      events.emit('reached');
      return passed;
    },
    /** Waits for a request if none has come yet, and resolves when every held reply has been sent. */
    async release(): Promise<void> {
      await reached;
      events.emit('opened');
      await Promise.allSettled(replies);
    },
  };
}
type Gate = ReturnType<typeof createGate>;

/** Sends a reply as late as the fault wants it. */
export async function inDueTime({ delay, gate }: Fault, reply: () => Promise<void>): Promise<void> {
  if (delay) await wait(delay);
  return gate ? gate.pass(reply) : reply();
}

export function keepFaults() {
  const faults = new Map<string, Fault>();
  return {
    /** `'/'` is every path; no fault makes the path well again. */
    set(path: string, fault?: Fault): void {
      if (fault) faults.set(path, fault);
      else faults.delete(path);
    },
    /**
     * Holds the replies of a path until `release`, for tests of late replies; `app.settled()` then waits for the page.
     * After `clear`, new requests pass while those that are held stay so.
     */
    hold(path: string, fault: Fault = {}): Pick<Gate, 'reached' | 'release'> {
      const gate = createGate();
      faults.set(path, { ...fault, gate });
      return gate;
    },
    clear: () => faults.clear(),
    of(path: string): Fault {
      const own = [...faults.keys()]
        .filter((place) => place === '/' || path === place || path.startsWith(`${place}/`))
        .toSorted((a, b) => b.length - a.length)[0];
      return (own !== undefined && faults.get(own)) || {};
    },
  };
}

/** Lets half of the next piece out and ends the connection. */
export function cutInTheMiddle(response: ServerResponse): void {
  const { write } = response;
  function half(piece: Buffer | string): boolean {
    const bytes = Buffer.from(piece as string);
    // Whoever counts must see that something is missing.
    if (!response.headersSent && !response.hasHeader('content-length'))
      response.setHeader('content-length', bytes.length);
    return write.call(response, bytes.subarray(0, bytes.length / 2), 'utf8', () =>
      response.socket?.destroy(),
    );
  }
  response.write = half as typeof response.write;
  response.end = ((piece?: Buffer | string) => {
    if (piece) half(piece);
    return response;
  }) as typeof response.end;
}
