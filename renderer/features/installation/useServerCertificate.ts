import { watch } from 'vue';
import { useRemote } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';
import type { ServerCertificate } from './command';

/**
 * The certificate that a server is installed or updated with. Every `issue` replaces it by a new one with a new key;
 * it lives as long as the part of the page that shows it, and never serves another server.
 */
export function useServerCertificate<Server>(
  serverOf: () => Server,
  source: (server: Server) => Promise<ServerCertificate>,
  texts: { issued?: string; failed?: (reason: string) => string } = {},
) {
  const { issued = '证书生成成功', failed = (reason: string) => reason } = texts;
  const {
    data: certificate,
    loading: issuing,
    load: issue,
  } = useRemote(serverOf, source, {
    manual: true,
    failed: '证书生成失败',
    onFailure: (reason) => toast.error(failed(reason)),
  });
  watch(certificate, (made) => made && toast.success(issued));
  return { certificate, issuing, issue };
}
