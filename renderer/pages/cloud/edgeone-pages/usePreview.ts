import { useAction } from '@/composables/useAction';
import { openLink } from '@/lib/links';

/** Opens a deployment's preview in the built-in browser; without an address nothing happens. */
export function usePreview(failed: string) {
  async function openPreview(credentialId: number, url?: string): Promise<void> {
    if (url) openLink(await api.edgeonePagesResolvePreviewUrl({ credentialId, url }));
  }
  return useAction(openPreview, { failed, key: (credentialId, url) => `${credentialId}/${url}` });
}
