import { shallowReactive, shallowRef } from 'vue';
import { agent, anyStatus } from '@/lib/agent';
import { cleanIpcError } from '@/lib/feedback';
import { liveDataOf, NO_LIVE_DATA, type NodeLiveData, type Snapshot } from './liveData';

const FETCH_TIMEOUT = 15_000;

function fetchWithTimeout(id: string): Promise<Snapshot> {
  let timer: ReturnType<typeof setTimeout>;
  const tooLate = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(
      () => reject(new Error(`节点 ${id} 在 ${FETCH_TIMEOUT / 1000} 秒内没有应答`)),
      FETCH_TIMEOUT,
    );
  });
  return Promise.race([agent(id, anyStatus).get<Snapshot>('/system'), tooLate]).finally(() =>
    clearTimeout(timer),
  );
}

async function readLiveData(id: string, last = NO_LIVE_DATA): Promise<NodeLiveData> {
  try {
    const snapshot = await fetchWithTimeout(id);
    if (!snapshot) throw new Error('节点没有返回数据');
    return liveDataOf(snapshot);
  } catch (failure) {
    return { ...last, online: false, problem: cleanIpcError(failure, '请求失败') };
  }
}

/** What the shown nodes use at the moment. Nodes that were shown before keep their last values. */
export function useLiveData(shownIds: () => string[]) {
  const live = shallowRef<ReadonlyMap<string, NodeLiveData>>(new Map());
  /** The nodes that have yet to answer, each with the latest question put to it: only that one's answer counts. */
  const asked = shallowReactive(new Map<string, object>());

  /** All values change together, once the slowest node has answered or has run out of time. */
  async function fetchVisibleData(): Promise<void> {
    const ids = shownIds();
    const question = {};
    for (const id of ids) asked.set(id, question);
    const answers = await Promise.all(ids.map((id) => readLiveData(id, live.value.get(id))));

    const next = new Map(live.value);
    ids.forEach((id, index) => {
      if (asked.get(id) !== question) return;
      asked.delete(id);
      next.set(id, answers[index]!);
    });
    live.value = next;
  }

  function forget(id: string): void {
    asked.delete(id);
    live.value = new Map([...live.value].filter(([known]) => known !== id));
  }

  return { live, isAsked: (id: string) => asked.has(id), fetchVisibleData, forget };
}
