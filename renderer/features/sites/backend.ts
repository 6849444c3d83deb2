import { L2_MASTER } from '@/features/tasks/tasks';
import { agent, isSuccess, l2, type AgentClient } from '@/lib/agent';
import type { SiteField } from './types';

/** Where sites are kept, a node's agent or the L2 master, with what differs between the two. */
export interface SiteBackend {
  /** The node's id, or "l2"; also the place of its tasks. */
  id: string;
  client: AgentClient;
  /** In milliseconds; without one, the channel's own holds. */
  timeouts: { request?: number; list?: number };
  /** How a field is saved. */
  saveOf: (field: SiteField) => { client: AgentClient; timeout?: number };
  /** The fields whose save can clash with another site, and the error message when the reply has none. */
  conflict: { fields: SiteField[]; text: string };
  /** The error message when the site cannot be read and the failure has none. */
  unreachable: string;
  apply: {
    question: string;
    refused: string;
    /** The reply names a task to follow; otherwise the reply ends the apply. */
    startsTask: boolean;
  };
  /** Where a site's rate limit starts before it was ever set. */
  defaultSiteRate: number;
}

const QUICK = 10_000;

export function nodeBackend(nodeId: number | string): SiteBackend {
  const client = agent(nodeId);
  return {
    id: String(nodeId),
    client,
    timeouts: { request: QUICK, list: 15_000 },
    saveOf: () => ({ client, timeout: QUICK }),
    conflict: {
      fields: ['domains', 'spa', 'https_enabled', 'https_auto', 'port'],
      text: '与已有站点冲突（域名+端口+协议重复）',
    },
    unreachable: '请求被控节点失败',
    apply: {
      question: '确定要让当前配置生效吗？这将重载 Caddy 服务。',
      refused: '提交失败',
      startsTask: true,
    },
    defaultSiteRate: 4000,
  };
}

const QUICK_EDGE_FIELDS: SiteField[] = ['domains', 'spa', 'blacklist', 'routes', 'rate_limit', 'redirects'];

export const edgeBackend: SiteBackend = {
  id: L2_MASTER,
  client: l2(),
  timeouts: {},
  saveOf: (field) =>
    QUICK_EDGE_FIELDS.includes(field) ? { client: l2(isSuccess), timeout: QUICK } : { client: l2() },
  conflict: { fields: ['domains', 'spa'], text: '与已有站点冲突（域名重复）' },
  unreachable: '请求失败',
  apply: {
    question: '确定要让当前配置生效吗？版本号将递增，边缘节点会自动同步新配置。',
    refused: '操作失败',
    startsTask: false,
  },
  defaultSiteRate: 2000,
};
