import { expect, test } from 'vitest';
import { networkLoss } from './networks';
import type { ContainerRecord } from './types';

const joined = (...names: string[]) =>
  ({ ips: Object.fromEntries(names.map((name) => [name, '172.18.0.2'])) }) as ContainerRecord;

test.each([
  ['kvr-network', '', ['another', 'kvr-network', 'shop_default'], '与 another、shop_default 的连接会断开'],
  ['kvr-network', 'bridge', ['kvr-network'], ''],
  ['', 'default', ['bridge'], ''],
  ['', 'shop_default', ['shop_default'], ''],
  ['kvr-network', 'host', ['host'], ''],
  ['none', '', [], ''],
  ['', 'container:gateway', [], ''],
  ['', 'hostile', [], '更新后只连接 hostile，如果还连接了其他网络'],
])('a container of the network %j in the mode %j, connected to %j', (network, networkMode, names, loss) => {
  const said = networkLoss(joined(...names), { network, networkMode });
  if (loss) expect(said).toContain(loss);
  else expect(said).toBe('');
});

test('a container that is not in the list may be in any network', () => {
  expect(networkLoss(undefined, { network: 'kvr-network' })).toContain('未能读取容器当前的网络');
});
