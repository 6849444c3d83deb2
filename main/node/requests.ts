import { node } from '@bridge/node';
import { ensureCA, getNodeCert, regenerateCA } from '../certificate/authority';
import { getCertExpiry } from '../certificate/expiry';
import { handle, logged } from '../core/ipc';
import { logger } from '../core/logger';
import { notOnReplica } from '../core/sync-mode';
import { checkId } from './checks';
import {
  addNode,
  deleteNode,
  getNode,
  listNodes,
  listTypes,
  resolveNode,
  TITLE,
  updateNode,
} from './registry';

export function registerNodeIpc(): void {
  handle(node.nodeList, logged(TITLE, '查询节点列表失败: ', listNodes));
  handle(node.nodeTypes, logged(TITLE, '查询节点类型列表失败: ', listTypes));
  handle(node.nodeGet, (given) => {
    const id = checkId(given);
    return logged(TITLE, `查询节点失败 (id=${given}): `, getNode)(id);
  });
  handle(node.nodeAddresses, (given) => resolveNode(checkId(given)));
  handle(node.nodeAdd, notOnReplica(addNode));
  handle(node.nodeUpdate, notOnReplica(updateNode));
  handle(node.nodeDelete, notOnReplica(deleteNode));
  handle(
    node.nodeRegenCA,
    notOnReplica(
      logged(TITLE, '重新生成 CA 证书失败: ', async () => {
        await regenerateCA();
        logger.info(TITLE, '重新生成 CA 证书');
        return { success: true };
      }),
    ),
  );
  handle(
    node.nodeCaExpiry,
    logged(TITLE, '获取 CA 证书过期信息失败: ', async () => {
      const { notAfter, remainingHours, isExpired } = getCertExpiry((await ensureCA()).ca.cert);
      return { notAfter, remainingHours, isExpired };
    }),
  );
  handle(
    node.nodeGetCert,
    notOnReplica((given) => {
      const id = checkId(given);
      return logged(TITLE, `获取节点证书失败 (id=${given}): `, getNodeCert)(id);
    }),
  );
}
