import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { json } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { membersOf } from '../../core/checks';
import { settings } from '../../core/settings';
import { requestOutside } from '../../transport/outside';

/** Public resolvers, asked over HTTPS: the system's own would cache the record's absence. */
const DOH_ENDPOINTS = [
  { name: 'Google', origin: 'dohGoogle', path: '/resolve', headers: {} },
  {
    name: 'Cloudflare',
    origin: 'dohCloudflare',
    path: '/dns-query',
    headers: { accept: 'application/dns-json' },
  },
  { name: 'Aliyun', origin: 'dohAliyun', path: '/resolve', headers: {} },
] as const;
type Endpoint = (typeof DOH_ENDPOINTS)[number];

const SINGLE_QUERY_TIMEOUT_MS = 5000;
const TXT = 16;

export interface WaitOptions {
  intervalMs?: number;
  maxWaitMs?: number;
  /** How many rounds in a row may pass without a reply of any resolver. */
  maxUnreachableRounds?: number;
  signal?: AbortSignal;
}

const unquoted = (data: unknown) =>
  typeof data === 'string' ? data.replace(/^"|"$/g, '').replaceAll('""', '"') : '';

function txtValuesOf(reply: unknown): string[] {
  const { Answer: entries } = membersOf(reply);
  if (!Array.isArray(entries)) return [];
  return entries
    .map(membersOf)
    .filter(({ type }) => type === TXT)
    .map(({ data }) => unquoted(data));
}

async function queryOnce({ origin, path, headers }: Endpoint, fqdn: string, signal?: AbortSignal) {
  const url = new URL(`${path}?name=${encodeURIComponent(fqdn)}&type=TXT`, settings[origin]);
  const request = requestOutside(url, { headers, signal });
  // An error after the reply has begun fails the reading of its body as well.
  request.on('error', () => {});
  const limit = setTimeout(() => request.destroy(), SINGLE_QUERY_TIMEOUT_MS);
  try {
    const [reply] = (await once(request.end(), 'response')) as [IncomingMessage];
    const body = await json(reply);
    const reached = reply.statusCode! >= 200 && reply.statusCode! < 300;
    return { values: reached ? txtValuesOf(body) : [], reached };
  } catch {
    return { values: [], reached: false };
  } finally {
    clearTimeout(limit);
  }
}

async function queryTxt(fqdn: string, signal?: AbortSignal) {
  const replies = await Promise.all(DOH_ENDPOINTS.map((endpoint) => queryOnce(endpoint, fqdn, signal)));
  return {
    values: replies.flatMap(({ values }) => values),
    anyReached: replies.some(({ reached }) => reached),
  };
}

/** Whether a resolver came to show the value. It never fails, and returns at once when the signal fires. */
export async function waitForTxt(
  fqdn: string,
  expectedValue: string,
  { intervalMs = 5000, maxWaitMs = 30_000, maxUnreachableRounds = 3, signal }: WaitOptions = {},
): Promise<boolean> {
  const deadline = performance.now() + maxWaitMs;
  let silentRounds = 0;
  while (performance.now() < deadline && !signal?.aborted) {
    const { values, anyReached } = await queryTxt(fqdn, signal);
    if (values.includes(expectedValue)) return true;
    silentRounds = anyReached ? 0 : silentRounds + 1;
    if (silentRounds >= maxUnreachableRounds) return false;
    await pause(intervalMs, undefined, { signal }).catch(() => {});
  }
  return false;
}
