import { agent, replyBehind, type AgentReply } from '@/lib/agent';

export interface FirewallStatus {
  /** The program that the agent found: "ufw" or "firewalld". */
  faction: string;
  installed: boolean;
  active: boolean;
  autostart?: boolean;
}

export interface FirewallRule {
  /** A port, or a range such as "8000:9000". */
  port: string | number;
  proto: string;
  /** None is every address. */
  source?: string;
  /** None is "ipv4". */
  family?: string;
  interface?: string;
  comment?: string;
}

export const EMPTY_STATUS: FirewallStatus = {
  faction: '',
  installed: false,
  active: false,
  autostart: false,
};

/** An agent without a firewall may refuse a read. Only a node that does not reply at all is a failure. */
async function readOr<Data>(nodeId: string, path: string, nothing: Data): Promise<Data> {
  try {
    return (await agent(nodeId).get<Data | null>(path)) ?? nothing;
  } catch (failure) {
    if (replyBehind(failure)) return nothing;
    throw failure;
  }
}

export const readStatus = (nodeId: string) => readOr(nodeId, '/firewall/status', EMPTY_STATUS);

export const listRules = (nodeId: string) => readOr<FirewallRule[]>(nodeId, '/firewall/rules', []);

export const switchFirewall = (nodeId: string, action: 'enable' | 'disable') =>
  agent(nodeId).reply<AgentReply<FirewallStatus>>('POST', `/firewall/${action}`, '操作失败');

/** Returns the id of the node's task. */
export async function installFirewall(nodeId: string): Promise<string> {
  const task = await agent(nodeId).post<{ taskId?: string } | null>(
    '/firewall/install',
    undefined,
    '创建安装任务失败',
  );
  if (!task?.taskId) throw new Error('未获取到任务 ID，创建安装任务失败');
  return task.taskId;
}

export const addRule = (nodeId: string, rule: { port: string; proto: string; source: string }) =>
  agent(nodeId).post('/firewall/rules', rule, { refused: '添加失败', failed: '操作失败' });

export const deleteRule = (nodeId: string, { port, proto, source, family }: FirewallRule) =>
  agent(nodeId).delete('/firewall/rules', {
    body: { port, proto, source: source || '', family: family || 'ipv4' },
    failed: '删除失败',
  });
