// The X.509 library inside the ACME client does not load without it.
import 'reflect-metadata';
import acme, { type Authorization, type Client, type Order } from 'acme-client';
import { membersOf } from '../../core/checks';
import { messageOf } from '../../core/ipc';
import { outsideReason } from '../../core/reason';
import { settings } from '../../core/settings';

// The ACME library, set up for the console. It is large: import this file only when it is needed.

const REQUEST_TIMEOUT_MS = 30_000;
const STILL_PENDING = 'Operation is pending or processing';

/** The CA gave no verdict on a request: the same request may succeed later. */
export class UnavailableError extends Error {}

// The library's own interceptors retry a dead server for over a minute, and sleep as long as a rate limit says.
acme.axios.interceptors.request.clear();
acme.axios.interceptors.response.clear();
acme.axios.interceptors.request.use((request) => ({
  ...request,
  // Like every other client of the console, this one takes no proxy from the environment.
  proxy: false,
  signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
}));
acme.axios.interceptors.response.use(
  (reply) => {
    if (reply.status < 500) return reply;
    const { detail = `HTTP ${reply.status}` } = membersOf(reply.data);
    throw new UnavailableError(`证书颁发机构暂时不可用: ${detail}`);
  },
  (error: NodeJS.ErrnoException) => {
    const reason = error.code === 'ERR_CANCELED' ? '请求超时' : outsideReason(error);
    throw new UnavailableError(`无法连接证书颁发机构: ${reason}`, { cause: error });
  },
);

export const { createCsr, createPrivateEcdsaKey } = acme.crypto;

export const newClient = (account: { accountKey: string; accountUrl?: string }): Client =>
  new acme.Client({
    ...account,
    directoryUrl: settings.acmeDirectoryUrl,
    backoffMin: 1000,
    backoffMax: 5000,
    backoffAttempts: 40,
  });

/** For an invalid authorization the library's message is the whole reply, with the reason in one of its challenges. */
function reasonIn(message: string): string | undefined {
  try {
    const { challenges } = JSON.parse(message) as { challenges: { error?: { detail?: string } }[] };
    return challenges.find(({ error }) => error)?.error?.detail;
  } catch {
    return undefined;
  }
}

export async function waitUntilValid<Item extends Order | Authorization>(
  client: Client,
  item: Item,
): Promise<Item> {
  try {
    return await client.waitForValidStatus(item);
  } catch (error) {
    const message = messageOf(error);
    if (message === STILL_PENDING) throw new Error('等待证书颁发机构的结果超时', { cause: error });
    throw new Error(reasonIn(message) ?? message, { cause: error });
  }
}
