import { lookup } from 'node:dns/promises';
import { node as channels, type NodeBrief, type NodeRecord } from '@bridge/node';
import { membersOf } from '../core/checks';
import { database } from '../core/database';
import { messageOf, tellWindows } from '../core/ipc';
import { logger } from '../core/logger';
import { reasonOf } from '../core/reason';
import { sharedDataChanged } from '../core/sync-changes';
import { removeByNode } from '../service-credential/store';
import { hostAndPort } from '../transport/exchange';
import { checkId, checkRemark, validateAddress, validateNodeType } from './checks';

export const TITLE = '节点管理';

export const listNodes = () => database.query<NodeRecord>('SELECT * FROM nodes ORDER BY id');
export const listTypes = () =>
  database.query<NodeBrief>('SELECT id, type, address, remark FROM nodes ORDER BY id');
export const getNode = (id: number) => database.findById<NodeRecord>('nodes', id);

function changed(reason: string): void {
  sharedDataChanged(reason);
  tellWindows(channels.nodeOnChanged);
}

const now = () => new Date().toISOString();

function existing(id: number): NodeRecord {
  const node = getNode(id);
  if (!node) throw new Error('未找到指定 id 的记录');
  return node;
}

export async function resolveNode(id: number): Promise<string[]> {
  const { host } = hostAndPort(existing(id).address);
  try {
    return (await lookup(host, { all: true })).map(({ address }) => address);
  } catch (error) {
    throw new Error(`解析节点地址失败: ${reasonOf(error)}`, { cause: error });
  }
}

export function addNode(data: unknown): NodeRecord {
  const { id: given, type, address, remark } = membersOf(data);
  const id = checkId(given);
  const node = {
    id,
    type: validateNodeType(type),
    address: validateAddress(address),
    remark: checkRemark(remark),
  };
  if (getNode(id)) throw new Error(`节点ID "${given}" 已存在，请使用其他ID`);
  database.insert('nodes', { ...node, updatedAt: now() });
  logger.info(TITLE, `新增节点: ${id} (${node.type})`);
  changed('节点新增');
  return existing(id);
}

/** What may change of a node, each with its check. */
const CHECKS = { remark: checkRemark, type: validateNodeType, address: validateAddress };
const mayChange = (field: unknown): field is keyof typeof CHECKS => Object.hasOwn(CHECKS, String(field));

export function updateNode(data: unknown): NodeRecord {
  const { id: given, field, value } = membersOf(data);
  const id = checkId(given);
  if (!field) throw new Error('缺少参数 field');
  if (!mayChange(field)) throw new Error(`不允许更新的字段: ${field}`);
  existing(id);
  const checked = CHECKS[field](value);
  database.update('nodes', id, { [field]: checked, updatedAt: now() });
  logger.info(TITLE, `更新节点 ${id}: ${field} -> ${checked}`);
  changed('节点更新');
  return existing(id);
}

function removeServiceCredentials(nodeId: number): void {
  try {
    const count = removeByNode(nodeId);
    if (count) logger.info(TITLE, `清理服务凭据: 节点 ${nodeId} 删除了 ${count} 条记录`);
  } catch (error) {
    logger.error(TITLE, `清理服务凭据失败（不影响节点删除）: ${messageOf(error)}`);
  }
}

/** Takes the node off the list; nothing is done on the server itself. */
export function deleteNode(data: unknown): { success: true } {
  const { id } = existing(checkId(data));
  database.delete('nodes', id);
  removeServiceCredentials(id);
  logger.info(TITLE, `删除节点: ${id}`);
  changed('节点删除');
  return { success: true };
}
