import { agent, httpStatus, l2, type AgentReply } from '@/lib/agent';
import { withPrefix } from '@/lib/feedback';

/** Where a node reports to. */
export interface AgentL2Link {
  host: string;
  port: number;
  node_id: string;
  /** False while reporting is paused. */
  enabled: boolean;
  updated_at: string;
}

const isOk = (status: number) => status === 200;

async function requestLink(nodeId: number): Promise<AgentL2Link | null> {
  const { status, body } = await agent(nodeId).raw('GET', '/l2/config', { timeout: 10_000 });
  const reply = body as Partial<AgentReply<AgentL2Link>> | null;
  if (status === 200 && reply?.data) return reply.data;
  if (status === 200 && reply?.success === true) return null;
  throw new Error(reply?.message || httpStatus(status));
}

async function generateAgentKey(nodeId: number): Promise<string> {
  const { key } = await l2().reply<AgentReply & { key?: string }>('POST', '/key/generate', {
    failed: '生成密钥失败',
    body: { node_id: String(nodeId) },
  });
  if (!key) throw new Error('生成密钥失败，L2 没有返回密钥');
  return key;
}

/** Null only when the node itself says that it has no link: a failed read must not invite replacing one that works. */
export const readL2Link = (nodeId: number) => withPrefix('读取被控 L2 配置失败: ', requestLink(nodeId));

/** Pauses or resumes a node's reports. */
export const switchL2Link = (nodeId: number, enabled: boolean) =>
  withPrefix('操作失败: ', agent(nodeId, isOk).patch('/l2/config', { enabled }, { refused: httpStatus }));

/** The node's key stays valid on the L2 master. */
export const deleteL2Link = (nodeId: number) =>
  withPrefix('删除失败: ', agent(nodeId, isOk).delete('/l2/config', { refused: httpStatus }));

async function deployLink(nodeId: number): Promise<void> {
  const master = await api.l2GetConfig();
  if (!master.configured) throw new Error('未配置 L2 主控，请先在设置中配置');
  // A new key ends the old one at once, so none is made for a node that could not take it.
  await requestLink(nodeId);
  const agent_key = await generateAgentKey(nodeId);
  await agent(nodeId, isOk).put(
    '/l2/config',
    { host: master.host, port: master.agentPort, node_id: String(nodeId), agent_key },
    { refused: httpStatus },
  );
}

const deployments = new Map<number, Promise<void>>();

/**
 * Has a node report to the L2 master with a new key. A second call joins one that is under way:
 * of two keys, the node could be left with the one that has ended.
 */
export function linkNodeToL2(nodeId: number): Promise<void> {
  const deployment =
    deployments.get(nodeId) ??
    withPrefix('下发失败: ', deployLink(nodeId)).finally(() => deployments.delete(nodeId));
  deployments.set(nodeId, deployment);
  return deployment;
}
