import { watch } from 'vue';
import { useRemote } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';

/** What every card of the toolbox is given. A card belongs to one node: another node gets new cards. */
export interface CardProps {
  nodeId: string;
  /** The toolbox is open. */
  shown: boolean;
  /** A failed read also shows a toast. */
  toastOnFailure: boolean;
}

/** No toast once the toolbox is closed. */
export const reportFailure = ({ toastOnFailure, shown }: CardProps, text: string) =>
  toastOnFailure && shown && toast.error(text);

/** Read anew each time the toolbox opens. */
export function useCardData<Data>(props: CardProps, read: (nodeId: string) => Promise<Data>) {
  const remote = useRemote(() => props.nodeId, read, {
    manual: true,
    onFailure: (text) => reportFailure(props, text),
  });
  watch(
    () => props.shown,
    (shown) => shown && remote.load(),
    { immediate: true },
  );
  return remote;
}
