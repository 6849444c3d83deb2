import type { RelaylineMapping } from '@bridge/relayline';
import { useAction } from '@/composables/useAction';
import { useRemote } from '@/composables/useRemote';
import { cleanIpcError, toast } from '@/lib/feedback';
import { openLink } from '@/lib/links';
import type { TagTable } from '@/lib/tags';
import type { WhitelistRow } from './api';

export const MODE_TAGS = {
  proxy: { label: '代理', tag: 'info' },
  tunnel: { label: '透明', tag: 'success' },
} satisfies TagTable;

export const localAddress = (localPort: number) => `127.0.0.1:${localPort}`;

export const openForward = ({ localPort }: RelaylineMapping) => openLink(`http://${localAddress(localPort)}`);

export const forwardOf = (row: WhitelistRow, forwards: readonly RelaylineMapping[] = []) =>
  forwards.findLast(
    ({ nodeId, remotePort }) => String(nodeId) === row.nodeId && remotePort === Number(row.local_port),
  );

/** The desktop's running forwards, of all nodes, and the two ways to stop one. */
export function useForwards(onChange: () => void) {
  let known: RelaylineMapping[] = [];
  async function read(): Promise<RelaylineMapping[]> {
    known = (await api.relaylineList().catch(() => undefined))?.data ?? known;
    return known;
  }

  const stopping = useAction(({ localPort }: RelaylineMapping) => api.relaylineStop({ localPort }), {
    key: ({ localPort }) => localPort,
    success: (_result, { localPort }) => `已停止 ${localAddress(localPort)}`,
    failed: '停止失败',
    reload: onChange,
  });

  /** For an entry that was disabled or deleted. Reads anew: the page may have been left while the agent replied. */
  async function stopForwardIfAny(row: WhitelistRow): Promise<void> {
    const forward = forwardOf(row, await read());
    if (!forward) return;
    try {
      await api.relaylineStop({ localPort: forward.localPort });
      toast.success(`已自动停止本地转发 ${localAddress(forward.localPort)}`);
    } catch (failure) {
      toast.warning(`本地转发停止失败（${cleanIpcError(failure, '未知原因')}），请手动停止`);
    }
    onChange();
  }

  return { forwards: useRemote(read), stopping, stopForwardIfAny };
}
