import { computed } from 'vue';
import type { L2Config } from '@bridge/l2';
import { useRemote } from '@/composables/useRemote';
import { runningVersionOf } from '@/features/installation/onlineUpdate';
import { useServerCertificate } from '@/features/installation/useServerCertificate';
import { addressOf, requestVersion } from '../api';

async function issueCertificate() {
  const { serverCert, serverKey, caCert } = await api.l2GetCert();
  return { cert: serverCert, key: serverKey, caCert };
}

/** What an installation or update needs to know. `load` reads all of it anew but the certificate. */
export function useInstallation(configOf: () => L2Config) {
  const stored = useRemote(configOf, () => api.l2GetConfig(), { manual: true });
  const target = computed<L2Config>(() => (stored.data.value?.configured ? stored.data.value : configOf()));

  const newest = useRemote(() => api.versionCheck('l2'), { manual: true });
  const newestVersion = computed(() => {
    if (newest.error.value) return '获取失败';
    if (!newest.data.value) return '获取中...';
    const { version, build_date_formatted: date } = newest.data.value;
    return date ? `${version}（${date}）` : version;
  });

  const running = useRemote(
    () => addressOf(configOf()),
    () => runningVersionOf(requestVersion()),
    { manual: true },
  );

  // The certificate names the host but no port. With that of another host the console would refuse the L2 master.
  const { certificate, issuing, issue } = useServerCertificate(() => target.value.host, issueCertificate, {
    issued: '证书已生成',
    failed: (reason) => `生成证书失败: ${reason}`,
  });

  const load = () => Promise.all([newest.load(), running.load(), stored.load()]);

  return { target, newestVersion, running, certificate, issuing, issue, load };
}
