import { ref } from 'vue';
import { l2 } from '@/lib/agent';

export type L2ReadyStatus = 'loading' | 'not-configured' | 'online' | 'offline';

/** Whether the L2 master is set up and reachable. Each caller has a status of its own and starts the checks. */
export function useL2Ready() {
  const status = ref<L2ReadyStatus>('loading');
  let newest = 0;

  async function check() {
    const own = ++newest;
    status.value = 'loading';
    const found = await readiness();
    if (own === newest) status.value = found;
  }

  return { status, check };
}

/** Settings that cannot be read name none. */
export async function hasL2Master(): Promise<boolean> {
  try {
    return Boolean((await api.l2GetConfig())?.configured);
  } catch {
    return false;
  }
}

async function readiness(): Promise<L2ReadyStatus> {
  if (!(await hasL2Master())) return 'not-configured';
  try {
    return (await l2().raw('GET', '/version')).status === 200 ? 'online' : 'offline';
  } catch {
    return 'offline';
  }
}
