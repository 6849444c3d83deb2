import { relayline } from '@bridge/relayline';
import { isPort, membersOf, positiveInt } from '../core/checks';
import { handle, logged } from '../core/ipc';
import { checkNodeId } from '../transport/address';
import { TITLE } from './forward';
import { relaylineManager } from './manager';

function validatePort(value: unknown, name: string): number {
  const invalid = `${name}必须为 1-65535 的整数`;
  const port = positiveInt(value, invalid, `缺少参数 ${name}`);
  if (!isPort(port)) throw new Error(invalid);
  return port;
}

async function start(request: unknown) {
  const given = membersOf(request);
  const localPort = validatePort(given.localPort, '本地端口');
  const nodeId = checkNodeId(given.nodeId);
  const remotePort = validatePort(given.remotePort, '被控端口');
  const mode = given.mode || 'proxy';
  if (mode !== 'proxy' && mode !== 'tunnel') throw new Error('mode 必须为 proxy 或 tunnel');
  await logged(TITLE, `启动转发失败(${mode}): `, () =>
    relaylineManager[mode === 'tunnel' ? 'startTunnel' : 'start'](localPort, nodeId, remotePort),
  )();
  return { success: true } as const;
}

async function stop(request: unknown) {
  const localPort = validatePort(membersOf(request).localPort, '本地端口');
  await logged(TITLE, '停止转发失败: ', () => relaylineManager.stop(localPort))();
  return { success: true } as const;
}

export function registerRelaylineIpc(): void {
  handle(relayline.relaylineStart, start);
  handle(relayline.relaylineStop, stop);
  handle(relayline.relaylineList, () => ({ success: true as const, data: relaylineManager.list() }));
}
