/*
 * Fills the drawer's form from the L2 master at each opening and writes it back in `save`. Opening
 * clears and reloads `stored`, a watcher copies the result into `form`, and `save` compares the
 * form with what was read, to decide whether to warn about a takeover and whether to send the
 * fallback address. `save` relies on a finished read and on a chosen credential and domain, so it
 * must not run before `isRead` is true.
 */
import { computed, onScopeDispose, reactive, watch, type Ref } from 'vue';
import type { DnsDomainOption } from '@bridge/dns';
import { useRemote } from '@/composables/useRemote';
import { replyBehind } from '@/lib/agent';
import { confirmed, toast } from '@/lib/feedback';
import { readConfig, readFallback, saveConfig, saveFallback, type DnsSwitchConfig } from './api';
import { isFallbackAddress } from './rules';
import { takeoverWarning } from './takeover';

const TOO_OLD = 'L2 版本过低（无 DNS 调度接口），请升级 L2 后再使用';

/** The drawer's values: read at each opening, and saved in the order that the L2 master needs. */
export function useConfigForm(shown: Ref<boolean>, lineSupport: () => boolean) {
  const form = reactive({
    enabled: false,
    credentialId: undefined as number | undefined,
    domain: undefined as DnsDomainOption | undefined,
    host: '',
    fallbackIp: '',
  });
  /** As last read or saved, never as merely typed. */
  let initialFallbackIp = '';
  // Set when the owning scope ends; from then on `save` no longer asks for a confirmation.
  let isLeft = false;
  onScopeDispose(() => (isLeft = true));

  async function read() {
    // A failed read of the fallback address does not keep the configuration from loading, whereas
    // a failed `readConfig` fails the whole read.
    const fallback = lineSupport() ? await readFallback().catch(() => undefined) : undefined;
    return { fallback, ...(await readConfig()) };
  }
  const stored = useRemote(read, {
    manual: true,
    onFailure: (reason, failure) =>
      replyBehind(failure)?.status === 404 ? toast.warning(TOO_OLD) : toast.error(reason),
  });

  watch(shown, (open) => {
    if (!open) return;
    // Clearing first makes `isRead` false until the new reply is in.
    stored.clear();
    void stored.load();
  });
  watch(stored.data, (settings) => {
    if (!settings) return;
    const { config, fallback } = settings;
    form.enabled = Boolean(config?.enabled);
    form.credentialId = config?.credential_id || undefined;
    // The configuration stores only the id of the domain, so its name is blank here.
    form.domain = config?.domain_id ? { domainId: config.domain_id, name: '' } : undefined;
    form.host = config?.host ?? '';
    if (fallback) form.fallbackIp = initialFallbackIp = fallback.fallback_ip ?? '';
  });

  // Only domain and host count: choosing another credential for the same host is no takeover.
  function isRunningFor({ domain_id, host }: DnsSwitchConfig): boolean {
    const { ready, config } = stored.data.value!;
    return Boolean(ready) && config?.domain_id === domain_id && config.host === host;
  }

  /** Returns false when the operator keeps the host from the switch. */
  async function save(): Promise<boolean> {
    const { enabled, credentialId, domain, host } = form;
    // undefined means that the fallback address is not supported and is left alone; an empty text
    // means that the operator turns it off.
    const fallbackIp = lineSupport() ? form.fallbackIp.trim() : undefined;
    if (fallbackIp && !isFallbackAddress(fallbackIp))
      throw new Error('保底 IP 格式无效：需为合法 IPv4 地址，留空表示关闭');

    const config: DnsSwitchConfig = {
      enabled,
      credential_id: credentialId!,
      domain_id: Number(domain!.domainId),
      host: host.trim(),
    };
    // A switch that is saved as disabled, or already runs for this very host, takes nothing over
    // and needs no warning.
    if (enabled && !isRunningFor(config)) {
      // Without a domain name the warning shows just the host, "relay" and not "relay.".
      const name = [config.host, domain!.name].filter(Boolean).join('.');
      const warning = await takeoverWarning(config, name, fallbackIp);
      // The drawer's scope has ended, so this fails with the warning as its text instead of
      // asking. Nothing has been sent yet.
      if (warning && isLeft) throw new Error(`调度配置没有保存：${warning}`);
      if (warning && !(await confirmed(warning, { title: '启用确认', confirm: '仍然启用', danger: true })))
        return false;
    }

    // The configuration names the credential by its id, so the L2 master must hold it before an
    // enabled configuration arrives.
    if (enabled) await api.credentialPushToL2(config.credential_id);
    await saveConfig(config);
    // Sent only when changed. The remembered value moves on after success alone, so saving again
    // after a failure sends the address once more.
    if (fallbackIp !== undefined && fallbackIp !== initialFallbackIp) {
      await saveFallback(fallbackIp);
      initialFallbackIp = fallbackIp;
    }
    toast.success(enabled ? '配置已保存并启用，已触发一轮调和' : '配置已保存（功能未启用）');
    return true;
  }

  return {
    form,
    loading: stored.loading,
    /** Until then the form may hold what an earlier opening cancelled. */
    isRead: computed(() => stored.data.value !== undefined),
    hasConfig: computed(() => Boolean(stored.data.value?.config)),
    save,
  };
}
