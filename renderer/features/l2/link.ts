import { agent, httpStatus, type AgentReply } from '@/lib/agent';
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

/** Null only when the node itself says that it has no link: a failed read must not invite replacing one that works. */
export const readL2Link = (nodeId: number) => withPrefix('读取被控 L2 配置失败: ', requestLink(nodeId));

/** Pauses or resumes a node's reports. */
export const switchL2Link = (nodeId: number, enabled: boolean) =>
  withPrefix('操作失败: ', agent(nodeId, isOk).patch('/l2/config', { enabled }, { refused: httpStatus }));

/** The node's key stays valid on the L2 master. */
export const deleteL2Link = (nodeId: number) =>
  withPrefix('删除失败: ', agent(nodeId, isOk).delete('/l2/config', { refused: httpStatus }));

/** Has a node report to the L2 master with a new key. */
export const linkNodeToL2 = (nodeId: number) => withPrefix('下发失败: ', api.l2LinkNode(nodeId));
