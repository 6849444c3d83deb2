import { watch } from 'vue';
import type { AskOptions } from '@/lib/agent';
import { useRemote } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';

/** What every card of the toolbox is given. A card belongs to one node: another node gets new cards. */
export interface CardProps {
  nodeId: string;
  /** The toolbox is open. */
  shown: boolean;
  /** What cannot be read is told by toast, too. */
  loud: boolean;
}

/** Nobody wants to hear it once the toolbox is closed. */
export const tellFailure = ({ loud, shown }: CardProps, text: string) => loud && shown && toast.error(text);

/** Read anew each time the toolbox opens. */
export function useCardData<Data>(props: CardProps, read: (nodeId: string) => Promise<Data>, failed: string) {
  const remote = useRemote(() => props.nodeId, read, {
    failed,
    manual: true,
    onFailure: (text) => tellFailure(props, text),
  });
  watch(
    () => props.shown,
    (shown) => shown && remote.load(),
    { immediate: true },
  );
  return remote;
}

/** What to say for a failure without words, and for an agent that does not know the path. */
export const saying = (failed: string): AskOptions => ({
  failed,
  legacy: `${failed}：当前被控版本较低，请先升级被控程序`,
});
