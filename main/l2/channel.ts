import type { HttpForwardOptions } from '@bridge/transport';
import { getClientCert } from '../certificate/authority';
import { membersOf } from '../core/checks';
import { parseJson } from '../core/json';
import type { Peer } from '../transport/exchange';
import { forward, type HttpForwardResult } from '../transport/forward';
import { getL2Config } from './settings';

const L2_TIMEOUT_MAX = 30_000;

export async function l2Peer(notConfigured: string): Promise<Peer> {
  const config = getL2Config();
  if (!config) throw new Error(notConfigured);
  return { address: `${config.host}:${config.mtlsPort}`, identity: await getClientCert() };
}

/** A request to the L2 master with its whole reply, whatever its status. */
export async function l2Request(options: HttpForwardOptions = {}): Promise<HttpForwardResult> {
  return forward(await l2Peer('未配置 L2 主控，请先在设置中配置'), options, {
    longest: L2_TIMEOUT_MAX,
    failed: '请求 L2 失败: ',
    timedOut: '请求 L2 超时',
  });
}

/** The members of a JSON reply; any other reply has none. */
export const parseJsonBody = ({ body }: HttpForwardResult) => membersOf(parseJson(body));
