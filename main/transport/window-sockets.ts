import type { WebContents } from 'electron';
import { transport } from '@bridge/transport';
import { openFlow } from '../core/flow';
import { messageOf, tell } from '../core/ipc';
import { logger } from '../core/logger';
import { watchPageEnd } from '../core/page-end';
import { checkNodeId } from './address';
import { createWsConnection, type WsConnection } from './socket';

const TITLE = '传输通道';

/** The connections that windows' pages have open. */
const connections = new Map<number, { page: WebContents; connection: WsConnection; endFlow: () => void }>();

const watch = watchPageEnd((page) => {
  for (const [id, { page: owner }] of connections) if (owner === page) closeSocket(id);
});

function forget(id: number): void {
  connections.get(id)?.endFlow();
  connections.delete(id);
}

/** Opens a connection whose events go to the page. */
export function openSocket(page: WebContents, node: unknown, path: unknown): void {
  try {
    const nodeId = checkNodeId(node);
    const subpath = String(path ?? '');
    const connection = createWsConnection(nodeId, subpath);
    const connId = connection.id;
    const output = openFlow(page, transport.wsOnEvent, connection);
    connections.set(connId, { page, connection, endFlow: output.end });
    watch(page);

    connection.on('open', () => tell(page, transport.wsOnEvent, { connId, event: 'open' }));
    connection.on('message', (data) =>
      output.tell(data.length, { connId, event: 'message', data: String(data) }),
    );
    connection.on('close', (code, reason) => {
      forget(connId);
      tell(page, transport.wsOnEvent, { connId, event: 'close', code, reason });
    });
    connection.on('error', ({ message }) => {
      forget(connId);
      logger.error(TITLE, `WebSocket错误 节点 ${nodeId}: ${message}`);
      tell(page, transport.wsOnEvent, { connId, event: 'error', message });
    });
    tell(page, transport.wsOnEvent, { connId, event: 'created', nodeId, subpath });
  } catch (error) {
    logger.warning(TITLE, `WS 打开失败: ${messageOf(error)}`);
  }
}

export const sendToSocket = (id: unknown, data: unknown) =>
  connections.get(Number(id))?.connection.send(data);

export function closeSocket(id: unknown): void {
  connections.get(Number(id))?.connection.close();
  forget(Number(id));
}
