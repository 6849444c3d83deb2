// The X.509 library inside the ACME client does not load without it.
import 'reflect-metadata';
import acme, { type Client } from 'acme-client';
import { membersOf } from '../../core/checks';
import { outsideReason } from '../../core/reason';
import { settings } from '../../core/settings';
import { UnavailableError } from './patience';

// The ACME library, set up for the console. It is large: import this file only when it is needed.

const REQUEST_TIMEOUT_MS = 30_000;
const RETRY_AFTER_MS = { default: 30_000, max: 5 * 60_000 };

/** The header holds seconds or a date. */
function retryAfterMs(header: unknown): number {
  const milliseconds = Number(header) * 1000 || Date.parse(String(header)) - Date.now();
  return milliseconds > 0 ? Math.min(milliseconds, RETRY_AFTER_MS.max) : RETRY_AFTER_MS.default;
}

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
    const error = new UnavailableError(`证书颁发机构暂时不可用: ${detail}`);
    if (reply.status === 503) error.retryAfterMs = retryAfterMs(reply.headers['retry-after']);
    throw error;
  },
  (error: NodeJS.ErrnoException) => {
    const reason = error.code === 'ERR_CANCELED' ? '请求超时' : outsideReason(error);
    throw new UnavailableError(`无法连接证书颁发机构: ${reason}`, { cause: error });
  },
);

export const { createCsr, createPrivateEcdsaKey } = acme.crypto;

export const newClient = (account: { accountKey: string; accountUrl?: string }): Client =>
  new acme.Client({ ...account, directoryUrl: settings.acmeDirectoryUrl });
