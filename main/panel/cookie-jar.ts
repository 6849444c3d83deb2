import type { IncomingHttpHeaders } from 'node:http';

export interface PanelCookie {
  name: string;
  /** As the panel set it, not decoded. */
  value: string;
}

export type CookieJar = ReturnType<typeof createCookieJar>;

/** What one login attempt has received. */
export function createCookieJar() {
  const values = new Map<string, string>();
  return {
    /** Of the certificate behind the last response; null over plain HTTP. */
    fingerprint: null as string | null,
    absorb({ headers }: { headers: IncomingHttpHeaders }): void {
      for (const line of headers['set-cookie'] ?? []) {
        const [, name, value = ''] = /^([^;=]*)=([^;]*)/.exec(line)?.map((part) => part.trim()) ?? [];
        if (!name) continue;
        const kept = values.get(name);
        // A reply may set a session and delete it again for another path.
        if (kept === undefined || value.length > kept.length) values.set(name, value);
      }
    },
    get: (name: string) => values.get(name),
    header: () => [...values].map(([name, value]) => `${name}=${value}`).join('; '),
    toJSON: (): PanelCookie[] => [...values].map(([name, value]) => ({ name, value })),
  };
}
