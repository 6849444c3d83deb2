import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { cutInTheMiddle, inDueTime, keepFaults, type Fault } from '../fleet/faults';
import { startHttps } from '../https';
import { createRainyunServers } from '../rainyun-servers';
import { aliyun } from './aliyun';
import { dnspod } from './dnspod';
import type { Operation, Provider } from './provider';
import { addressWithSlash, rainyun } from './rainyun';
import { createZone, Refused } from './zone';

const PROVIDERS = { tencent: dnspod, aliyun, rainyun };
export type ProviderName = keyof typeof PROVIDERS;

/** For `api.credentialCreate`: what each provider accepts. */
export const DNS_CREDENTIALS = {
  tencent: { name: '腾讯云', ...dnspod.credential },
  aliyun: { name: '阿里云', ...aliyun.credential },
  rainyun: { name: '雨云', ...rainyun.credential },
};

export interface DnsCall {
  provider: ProviderName;
  operation: Operation;
  parameters: unknown;
}

function providerOf({ headers, url }: IncomingMessage): ProviderName {
  if (headers['x-tc-action']) return 'tencent';
  return url === '/' ? 'aliyun' : 'rainyun';
}

function send(response: ServerResponse, { status, body }: { status: number; body: object }): void {
  response.statusCode = status;
  response.setHeader('content-type', 'application/json');
  response.end(JSON.stringify(body));
}

interface Call {
  operation?: string;
  authentic: boolean;
  /** Returns the result, or throws `Refused`. */
  run(): object;
}

function replyTo(provider: Pick<Provider<unknown>, 'success' | 'refusal'>, call: Call, fault: Fault) {
  if (fault.missing || !call.operation) return { status: 502, body: { error: 'Bad Gateway' } };
  if (!call.authentic) return provider.refusal('密钥无效');
  if (fault.refuse) return provider.refusal(fault.refuse);
  try {
    return { status: 200, body: provider.success(call.run()) };
  } catch (error) {
    if (error instanceof Refused) return provider.refusal(error.message);
    throw error;
  }
}

export type DnsProviders = Awaited<ReturnType<typeof startDnsProviders>>;

/**
 * DNSPod, Aliyun DNS and Rainyun at one https address on loopback, with one zone behind them. The console reaches them
 * with `settings`, and with NODE_EXTRA_CA_CERTS set to `caFile`.
 * The paths of `faults` are /<provider>/<operation>, such as /aliyun/create; `missing` is a gateway's error page.
 * Rainyun's cloud servers share its address; their paths are /rcs/list, detail, tag, vnc, start, stop and reboot.
 */
export async function startDnsProviders(zone = createZone()) {
  const calls: DnsCall[] = [];
  const faults = keepFaults();
  const rainyunServers = createRainyunServers();
  let hidesNewIds = false;

  function readDnsCall(name: ProviderName, request: IncomingMessage, body: string): Call {
    const provider = PROVIDERS[name] as Provider<unknown>;
    const { operation, parameters, authentic } = provider.read(request, body);
    calls.push({ provider: name, operation, parameters });
    function run() {
      const result = provider.operations[operation](zone, parameters);
      return operation === 'create' && hidesNewIds ? {} : result;
    }
    return { operation, authentic, run };
  }

  const server = await startHttps(async (request, response) => {
    const location = addressWithSlash(request);
    if (location) return void response.writeHead(307, { location }).end();
    const name = providerOf(request);
    const body = await text(request);
    const serverCall = rainyunServers.read(request, body);
    const call = serverCall ?? readDnsCall(name, request, body);
    const fault = faults.of(`/${serverCall ? 'rcs' : name}/${call.operation}`);
    await inDueTime(fault, async () => {
      if (fault.cut) cutInTheMiddle(response);
      send(response, replyTo(PROVIDERS[name], call, fault));
    });
  });

  const { origin } = server;
  const settings = { dnspodApi: origin, aliyunDnsApi: origin, rainyunApi: origin };
  return {
    ...server,
    settings,
    zone,
    rainyunServers,
    calls,
    faults,
    /** From now on the reply to a creation does not name the new record. */
    hideNewIds: (hidden = true) => void (hidesNewIds = hidden),
  };
}
