import type { L2Config } from '@bridge/l2';
import { l2 } from '@/lib/agent';
import { path } from '@/lib/path';

/** What lets one node report to the L2 master. */
export interface AgentKeyRecord {
  node_id: string;
  /** Empty while the key is bound to no address. */
  bound_ip?: string;
  /** Empty or "-" when the key was never used. */
  last_seen?: string;
  created_at?: string;
}

/** The L2 master's copy of a DNS credential, under the id that it has in the console. */
export interface L2Credential {
  id: number;
  name: string;
  provider: string;
  updated_at: string;
}

/** Another address is another L2 master. */
export const addressOf = ({ host, mtlsPort }: L2Config) => `${host}:${mtlsPort}`;

export const requestVersion = () => l2().raw('GET', '/version');

export const listAgentKeys = async () =>
  (await l2().get<AgentKeyRecord[] | undefined>('/key/list', '获取密钥列表失败')) ?? [];

export const revokeAgentKey = async (nodeId: string) => l2().delete(path`/key/${nodeId}`, '删除失败');

export const listL2Credentials = async () =>
  (await l2().get<L2Credential[] | undefined>('/credential/list', {
    refused: '获取凭证列表失败',
    failed: '获取凭证列表失败（L2 可能离线）',
  })) ?? [];

export const deleteL2Credential = (id: number) => l2().delete(path`/credential/${id}`, '删除失败');
