import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { request as connect } from 'node:https';
import { buffer } from 'node:stream/consumers';
import { startHttps } from '../https';
import type { startPebble } from './pebble';

/** What becomes of one request. */
export type Mishap =
  | 'lost'
  /** It arrives, and the connection breaks before its reply. */
  | 'unanswered'
  /** The CA is too busy, and may say when to come back. */
  | { retryAfter?: string }
  /** Members of the reply that say something else. */
  | { says: object };

/** Another way to the CA, with `settings` of its own, on which single requests go wrong. */
export async function startLine({ settings, caCert }: Awaited<ReturnType<typeof startPebble>>) {
  const { origin } = new URL(settings.acmeDirectoryUrl);
  const mishaps = new Map<string, Mishap[]>();

  async function forward({ method, url, headers }: IncomingMessage, body: Buffer) {
    // The host of the console's request stands in all addresses that the CA returns, which lead back over this line.
    const request = connect(origin + url, { method, headers, ca: caCert }).end(body);
    const [reply]: IncomingMessage[] = await once(request, 'response');
    return { head: reply!, text: (await buffer(reply!)).toString() };
  }

  const server = await startHttps(async (request, response) => {
    const body = await buffer(request);
    const path = [...mishaps.keys()].find((start) => request.url!.startsWith(start));
    const mishap = mishaps.get(path ?? '')?.shift() ?? { says: {} };
    if (mishap === 'lost') return void request.socket.destroy();
    if (typeof mishap === 'object' && !('says' in mishap)) {
      if (mishap.retryAfter) response.setHeader('retry-after', mishap.retryAfter);
      response.writeHead(503, { 'content-type': 'application/problem+json' });
      return void response.end(JSON.stringify({ detail: 'Service busy; retry later.' }));
    }

    const { head, text } = await forward(request, body);
    if (mishap === 'unanswered') return void request.socket.destroy();
    const isJson = head.headers['content-type']?.includes('json');
    delete head.headers['content-length'];
    response.writeHead(head.statusCode!, head.headers);
    response.end(isJson ? JSON.stringify({ ...JSON.parse(text), ...mishap.says }) : text);
  });

  return {
    ...server,
    settings: { acmeDirectoryUrl: `${server.origin}/dir` },
    /** The next requests whose path begins so meet these, one each. */
    upset: (path: string, ...next: Mishap[]) => void mishaps.set(path, next),
  };
}
