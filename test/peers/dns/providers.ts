import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { cutInTheMiddle, inDueTime, keepFaults, type Fault } from '../fleet/faults';
import { startHttps } from '../https';
import { aliyun } from './aliyun';
import { dnspod } from './dnspod';
import type { Operation, Provider } from './provider';
import { rainyun } from './rainyun';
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

export type DnsProviders = Awaited<ReturnType<typeof startDnsProviders>>;

/**
 * DNSPod, Aliyun DNS and Rainyun at one https address on loopback, with one zone behind them. The console reaches them
 * with `settings`, and with NODE_EXTRA_CA_CERTS set to `caFile`.
 * The paths of `faults` are /<provider>/<operation>, such as /aliyun/create; `missing` is a gateway's error page.
 */
export async function startDnsProviders(zone = createZone()) {
  const calls: DnsCall[] = [];
  const faults = keepFaults();
  let hidesNewIds = false;

  function replyTo(provider: Provider<unknown>, call: ReturnType<typeof provider.read>, fault: Fault) {
    if (fault.missing || !call.operation) return { status: 502, body: { error: 'Bad Gateway' } };
    if (!call.authentic) return provider.refusal('密钥无效');
    if (fault.refuse) return provider.refusal(fault.refuse);
    try {
      const result = provider.operations[call.operation](zone, call.parameters);
      return {
        status: 200,
        body: provider.success(call.operation === 'create' && hidesNewIds ? {} : result),
      };
    } catch (error) {
      if (error instanceof Refused) return provider.refusal(error.message);
      throw error;
    }
  }

  const server = await startHttps(async (request, response) => {
    const name = providerOf(request);
    const provider = PROVIDERS[name] as Provider<unknown>;
    const call = provider.read(request, await text(request));
    calls.push({ provider: name, operation: call.operation, parameters: call.parameters });
    const fault = faults.of(`/${name}/${call.operation}`);
    await inDueTime(fault, async () => {
      if (fault.cut) cutInTheMiddle(response);
      send(response, replyTo(provider, call, fault));
    });
  });

  const { origin } = server;
  const settings = { dnspodApi: origin, aliyunDnsApi: origin, rainyunApi: origin };
  return {
    ...server,
    settings,
    zone,
    calls,
    faults,
    /** From now on the reply to a creation does not name the new record. */
    hideNewIds: (hidden = true) => void (hidesNewIds = hidden),
  };
}
