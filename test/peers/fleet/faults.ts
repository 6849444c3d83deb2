import type { ServerResponse } from 'node:http';

/** What goes wrong on a path and below it. */
export interface Fault {
  /** Milliseconds before anything is answered. */
  delay?: number;
  /** Refuses with this message. */
  refuse?: string;
  /** The status of a refusal. */
  status?: number;
  /** Ends the connection in the middle of the reply. */
  cut?: boolean;
  /** Answers like an agent of old that does not know the path. */
  missing?: boolean;
}

export function keepFaults() {
  const faults = new Map<string, Fault>();
  return {
    /** `'/'` is every path; no fault makes the path well again. */
    set(path: string, fault?: Fault): void {
      if (fault) faults.set(path, fault);
      else faults.delete(path);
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
