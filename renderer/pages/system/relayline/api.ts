import { agent } from '@/lib/agent';
import { path } from '@/lib/path';

/** A port on a node's loopback that may be forwarded. */
export interface RelaylineWhitelistEntry {
  id: number | string;
  local_port: number;
  /** The Host that proxied requests present; none passes them through. */
  origin_host?: string;
  origin_https: boolean;
  name?: string;
  enabled: boolean;
}

/** An entry with the node that it was read from, to which every action on it goes. */
export interface WhitelistRow extends RelaylineWhitelistEntry {
  nodeId: string;
}

type Settings = Omit<RelaylineWhitelistEntry, 'id'>;

const WHITELIST = '/relayline/api/whitelist';
const pathOf = ({ id }: WhitelistRow) => WHITELIST + path`/${id}`;
const refusedAs = (refused: string) => ({ refused, failed: '操作失败', statusOnly: true });

export async function listWhitelist(nodeId: string): Promise<WhitelistRow[]> {
  const entries = await agent(nodeId).get<RelaylineWhitelistEntry[] | null>(WHITELIST, refusedAs('查询失败'));
  return (entries ?? []).map((entry) => ({ ...entry, nodeId }));
}

export const addEntry = (nodeId: string, settings: Omit<Settings, 'enabled'>) =>
  agent(nodeId).post(WHITELIST, settings, refusedAs('添加失败'));

export const saveEntry = (row: WhitelistRow, settings: Settings) =>
  agent(row.nodeId).put(pathOf(row), settings, refusedAs('保存失败'));

export const switchEntry = (row: WhitelistRow, enabled: boolean) =>
  agent(row.nodeId).put(pathOf(row), { enabled }, refusedAs('切换失败'));

export const deleteEntry = (row: WhitelistRow) =>
  agent(row.nodeId).delete(pathOf(row), refusedAs('删除失败'));
