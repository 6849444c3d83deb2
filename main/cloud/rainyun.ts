/*
 * Turns a stored key into a client whose `request` builds the address and headers, sends them
 * under `callCloud`'s time limit and parses the whole reply. A status outside 200 to 299 becomes a
 * `CloudRefusal`, which `callCloud` passes on with the service's own message. Key and base address
 * are read once, at creation, so a later change of the settings needs a new client.
 */
import type { IncomingMessage, RequestOptions } from 'node:http';
import { isObject, membersOf } from '../core/checks';
import { settings } from '../core/settings';
import { readWhole } from '../transport/exchange';
import { linkedUrl } from '../transport/outside';
import { callCloud, CloudRefusal, sendRequest } from './call';
import { openCloudCredential } from './credential';

export interface RainyunRequestOptions {
  /** Objects are sent as JSON text; entries that are undefined or null are left out. */
  query?: Record<string, unknown>;
  body?: unknown;
}

export interface RainyunApiClient {
  apiKey: string;
  baseUrl: string;
  /** Resolves with null for an empty reply, and with the text of one that is not JSON. */
  request<Reply>(method: string, path: string, options?: RainyunRequestOptions): Promise<Reply | null>;
}

function queryText(query: Record<string, unknown> = {}): string {
  const search = new URLSearchParams();
  for (const [key, value] of Object.entries(query)) {
    if (value === undefined || value === null) continue;
    // An array is an object here, so `[1]` becomes one entry with that text, not one entry per
    // element.
    search.append(key, isObject(value) ? JSON.stringify(value) : String(value));
  }
  return search.size ? `?${search}` : '';
}

function parseReply(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // Empty text fails to parse as well, and becomes null here.
    return text || null;
  }
}

function refusal({ statusCode: status, statusMessage }: IncomingMessage, response: unknown): Error {
  // A reply that is text or null has no members, so the message falls back to the status line.
  const { message, code } = membersOf(response);
  const text = message ? String(message) : `请求失败: ${status} ${statusMessage}`;
  return Object.assign(new CloudRefusal(text, code), { status, response });
}

const withoutLastSlash = ({ origin, pathname }: URL) => origin + pathname.replace(/\/$/, '');

/** The service redirects where only the slash at a path's end differs. The key goes nowhere else. */
function redirectedTo(url: URL, { statusCode, headers }: IncomingMessage): URL | undefined {
  // These two statuses ask for the same method and body again.
  if (![307, 308].includes(statusCode!) || !headers.location) return undefined;
  const target = linkedUrl(headers.location, url);
  if (withoutLastSlash(target) !== withoutLastSlash(url)) return undefined;
  target.search = url.search;
  return target;
}

async function send(url: URL, options: RequestOptions, body?: string): Promise<unknown> {
  let head = await sendRequest(url, options, body);
  const target = redirectedTo(url, head);
  if (target) {
    // The redirect's body is of no use, so its connection is dropped unread.
    head.destroy();
    // This reply is not checked for a redirect, so a second one ends as a refusal.
    head = await sendRequest(target, options, body);
  }
  // The body is read before the status is judged, because a refusal takes its message from it.
  const reply = parseReply((await readWhole(head)).toString());
  if (head.statusCode! < 200 || head.statusCode! > 299) throw refusal(head, reply);
  return reply;
}

/** The client of Rainyun's open API for a "rainyun-key" credential. */
export function createClient(credentialId: number): RainyunApiClient {
  const { apiKey } = openCloudCredential(credentialId, 'rainyun-key', ['apiKey']);
  const baseUrl = settings.rainyunApi.replace(/\/$/, '');

  function request<Reply>(method: string, path: string, { query, body }: RainyunRequestOptions = {}) {
    const url = new URL(baseUrl + path + queryText(query));
    // A null body means no body, not the JSON text `null`.
    const json = body === undefined || body === null ? undefined : JSON.stringify(body);
    // The length counts bytes: the JSON text `"云"` has 3 characters but 5 bytes.
    const headers = {
      Accept: 'application/json',
      'X-Api-Key': apiKey,
      ...(json && { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(json) }),
    };
    return callCloud(
      '雨云',
      (signal) => send(url, { method, headers, signal }, json) as Promise<Reply | null>,
    );
  }

  return { apiKey, baseUrl, request };
}
