import { L2_MASTER } from '@/features/l2/place';
import { agent, isSuccess, l2, type AgentClient } from '@/lib/agent';
import { EDGE_SETTINGS, NODE_SETTINGS, type GlobalSettings } from './config/settings';
import type { SiteField } from './types';

/** Where sites are kept, a node's agent or the L2 master, with what differs between the two. */
export interface SiteBackend {
  /** The node's id, or "l2"; also the place of its tasks. */
  id: string;
  client: AgentClient;
  /** In milliseconds; without one, the channel's own holds. */
  timeouts: { request?: number; list?: number; remove?: number };
  /** How a field is saved. */
  saveOf: (field: SiteField) => { client: AgentClient; timeout?: number };
  /** The fields whose save can clash with another site, and the error message when the reply has none. */
  conflict: { fields: SiteField[]; text: string };
  /** The error messages of calls that fail without one. */
  unreachable: Record<'list' | 'read' | 'create' | 'remove', string>;
  apply: {
    question: string;
    refused: string;
    /** The reply names a task to follow; otherwise the reply ends the apply. */
    startsTask: boolean;
  };
  /** A site has a folder, which may go with it. */
  hasFolders: boolean;
  settings: GlobalSettings;
  /** Shown while a site is in SPA mode. */
  spaWarning?: string;
  /** Where a site's rate limit starts before it was ever set. */
  defaultSiteRate: number;
}

const QUICK = 10_000;
const NODE_UNREACHABLE = '请求被控节点失败';

export function nodeBackend(nodeId: number | string): SiteBackend {
  const client = agent(nodeId);
  return {
    id: String(nodeId),
    client,
    timeouts: { request: QUICK, list: 15_000, remove: 15_000 },
    saveOf: () => ({ client, timeout: QUICK }),
    conflict: {
      fields: ['domains', 'spa', 'https_enabled', 'https_auto', 'port'],
      text: '与已有站点冲突（域名+端口+协议重复）',
    },
    unreachable: {
      list: NODE_UNREACHABLE,
      read: NODE_UNREACHABLE,
      create: NODE_UNREACHABLE,
      remove: NODE_UNREACHABLE,
    },
    apply: {
      question: '确定要让当前配置生效吗？这将重载 Caddy 服务。',
      refused: '提交失败',
      startsTask: true,
    },
    hasFolders: true,
    settings: NODE_SETTINGS,
    spaWarning: '与 CC 防护等部分功能存在冲突，可能导致相关功能异常，非必要不建议开启',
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
  unreachable: { list: '获取站点列表失败', read: '请求失败', create: '请求 L2 失败', remove: '删除失败' },
  apply: {
    question: '确定要让当前配置生效吗？版本号将递增，边缘节点会自动同步新配置。',
    refused: '操作失败',
    startsTask: false,
  },
  hasFolders: false,
  settings: EDGE_SETTINGS,
  defaultSiteRate: 2000,
};
