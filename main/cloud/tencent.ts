import type { ClientRequest } from 'node:http';
import { globalAgent, type Agent } from 'node:https';
import { callCloud, CloudRefusal, unreadableReply } from './call';
import { openCloudCredential } from './credential';

/** What the clients of all Tencent Cloud services have in common: each of their actions goes through `request`. */
interface TencentClient {
  request(action: string, parameters: unknown, options?: { signal: AbortSignal }): Promise<unknown>;
}

interface TencentConfig {
  credential: { secretId: string; secretKey: string };
  region: string;
  profile: { httpProfile: { endpoint: string; agent: Agent } };
}

interface TencentError extends Error {
  code?: string;
  httpCode?: number;
  requestId?: string;
}

/** The client keeps only the text of a failed connection; these are the texts that do not name their code. */
const CODES_BY_TEXT: [pattern: RegExp, code: string][] = [
  [/socket hang up|socket disconnected|aborted|Premature close/, 'ECONNRESET'],
  [/self.signed certificate|unable to (verify|get)|signature failure/, 'UNABLE_TO_VERIFY_LEAF_SIGNATURE'],
  [/certificate (has expired|is not yet valid)/, 'CERT_HAS_EXPIRED'],
  [/altnames/, 'ERR_TLS_CERT_ALTNAME_INVALID'],
  [/wrong.version.number/i, 'ERR_SSL_WRONG_VERSION_NUMBER'],
];

/** What Node calls on an agent, and its typings leave out. */
interface AgentHook {
  addRequest(request: ClientRequest, options: object): void;
}

/** The client misses the break of a reply that has named its length, and would wait for the rest. */
const agent: Agent = Object.assign(Object.create(globalAgent), {
  addRequest(request: ClientRequest, options: object) {
    request.once('response', (reply) => reply.once('error', (error) => request.emit('error', error)));
    (globalAgent as Agent & AgentHook).addRequest(request, options);
  },
});

function explained(error: TencentError): Error {
  if (error.requestId) return new CloudRefusal(error.message, error.code);
  if (error.httpCode) return new Error(`HTTP ${error.httpCode} ${error.message}`.trim());
  if (error instanceof TypeError || error.message.startsWith('invalid json')) return unreadableReply(error);
  const text = error.message.replace(/^.*(failed, reason|to fetch \S+): /, '');
  const code = CODES_BY_TEXT.find(([pattern]) => pattern.test(text))?.[1] ?? /\bE[A-Z_]+\b/.exec(text)?.[0];
  return Object.assign(new Error(text), { code });
}

/**
 * The client of one Tencent Cloud service for a "tencent-key" credential. `load` imports the service's package, so that
 * it is not read at start-up.
 */
export async function createTencentClient<Client extends TencentClient>(
  credentialId: number,
  address: string,
  load: () => Promise<new (config: TencentConfig) => Client>,
): Promise<Client> {
  const credential = openCloudCredential(credentialId, 'tencent-key', ['secretId', 'secretKey']);
  const ServiceClient = await load();
  const client = new ServiceClient({
    credential,
    region: '',
    // Without an agent the client would follow `http_proxy`, which no other request of the console does.
    profile: { httpProfile: { endpoint: new URL(address).host, agent } },
  });
  const send = client.request.bind(client);
  client.request = (action, parameters) =>
    callCloud('腾讯云', (signal) =>
      send(action, parameters, { signal }).catch((error) => Promise.reject(explained(error))),
    );
  return client;
}
