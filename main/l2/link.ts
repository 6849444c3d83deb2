import type { L2Config } from '@bridge/l2';
import { messageOf } from '../core/ipc';
import { checkId } from '../node/checks';
import { forwardRequest, type HttpForwardResult } from '../transport/request';
import { l2Request, parseJsonBody } from './channel';
import { getL2Config } from './settings';

interface Reply {
  success?: boolean;
  message?: string;
  data?: unknown;
  /** The new agent key. */
  key?: string;
}

type Linked = '更新' | '新增';

/** The reply's value when the peer did what was asked; else fails with its message. */
function succeeded(result: HttpForwardResult, failed: string): Reply {
  const reply = parseJsonBody(result) as Reply;
  if (result.status === 200 && reply.success === true) return reply;
  throw new Error(reply.message || `${failed} HTTP ${result.status}`);
}

async function hasLink(nodeId: number): Promise<boolean> {
  let result: HttpForwardResult;
  try {
    result = await forwardRequest(nodeId, { path: '/l2/config' });
  } catch (error) {
    throw new Error(`探活失败: ${messageOf(error)}`, { cause: error });
  }
  const { data, success } = parseJsonBody(result) as Reply;
  if (result.status !== 200 || !(data || success === true))
    throw new Error(`节点应答异常 HTTP ${result.status}`);
  return Boolean(data);
}

async function deploy(nodeId: number, { host, agentPort }: L2Config): Promise<Linked> {
  // A new key ends the old one at once, so none is made for a node that could not take it.
  const isUpdate = await hasLink(nodeId);
  const node_id = String(nodeId);
  const generation = await l2Request({ method: 'POST', path: '/key/generate', body: { node_id } });
  const { key } = succeeded(generation, '生成密钥失败');
  if (!key) throw new Error('生成密钥失败，L2 没有返回密钥');
  const body = { host, port: agentPort, node_id, agent_key: key };
  succeeded(await forwardRequest(nodeId, { method: 'PUT', path: '/l2/config', body }), '下发失败');
  return isUpdate ? '更新' : '新增';
}

const deployments = new Map<number, Promise<Linked>>();

/**
 * Has a node report to the L2 master with a new key; returns whether it did already. A second call joins one that is
 * under way: of two keys, the node could be left with the one that has ended.
 */
export function linkNode(nodeId: number, config: L2Config): Promise<Linked> {
  const deployment =
    deployments.get(nodeId) ?? deploy(nodeId, config).finally(() => deployments.delete(nodeId));
  deployments.set(nodeId, deployment);
  return deployment;
}

/** For a page that has its own words before the reason. */
export async function linkOneNode(given: unknown): Promise<void> {
  const config = getL2Config();
  if (!config) throw new Error('未配置 L2 主控，请先在设置中配置');
  try {
    await linkNode(checkId(given), config);
  } catch (error) {
    throw new Error(messageOf(error).replace(/^下发失败 /, ''), { cause: error });
  }
}
