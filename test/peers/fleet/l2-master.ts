import { randomBytes } from 'node:crypto';
import { l2DnsSwitch } from './l2-dns-switch';
import { good, Refusal, type Family } from './routes';

interface AgentKey {
  key: string;
  bound_ip: string;
  last_seen: string;
  created_at: string;
}

/** 2026-12-21 17:51:19, in local time. */
const now = () => new Date().toLocaleString('sv');

/** By node. A console has one L2 master, so they are those of the one that was started last. */
let keysInForce = new Map<string, AgentKey>();

/** A node reports; false when the L2 master does not take its key. The first report binds a key to an address. */
export function reportWithKey(nodeId: string, key: string): boolean {
  const issued = keysInForce.get(nodeId);
  if (!issued || issued.key !== key) return false;
  issued.bound_ip ||= `203.0.113.${(Number(nodeId) % 254) + 1}`;
  issued.last_seen = now();
  return true;
}

/** What the console hands to the L2 master: keys of nodes and credentials of DNS services. */
export const l2Master: Family = (peer) => {
  const { answer } = peer;
  const keys = new Map<string, AgentKey>();
  keysInForce = keys;

  answer('POST /key/generate', ({ body }) => {
    if (typeof body?.node_id !== 'string') throw new Refusal('缺少参数 node_id');
    const key = randomBytes(24).toString('hex');
    keys.set(body.node_id, { key, bound_ip: '', last_seen: '-', created_at: now() });
    return good(undefined, { key });
  });
  answer('GET /key/list', () =>
    good([...keys].map(([node_id, issued]) => ({ node_id, ...issued, key: undefined }))),
  );
  answer('DELETE /key/:nodeId', ({ params }) => {
    if (!keys.delete(params.nodeId!)) throw new Refusal('密钥不存在', 404);
    return good();
  });

  const credentials = new Map<number, object>();

  answer('POST /credential/save', ({ body: { id, name, provider } }) => {
    credentials.set(id, { id, name, provider, updated_at: now() });
    return good();
  });
  answer('GET /credential/list', () => good([...credentials.values()]));
  answer('DELETE /credential/:id', ({ params }) => {
    if (!credentials.delete(Number(params.id))) throw new Refusal('凭证不存在', 404);
    return good();
  });
  l2DnsSwitch(peer, (id) => credentials.has(id));
};
