import { usePageRestart } from '@/composables/useRouteQuery';
import { toast } from '@/lib/feedback';
import type { NodeOption } from './useNodeStore';

/** Returns how to create the page anew whose node is gone, or is another server now. */
export function useRestartForNode() {
  const restart = usePageRestart();
  return ({ name }: NodeOption) => {
    restart();
    toast.warning(`节点“${name}”已变更或被移除，页面已重新载入`);
  };
}
