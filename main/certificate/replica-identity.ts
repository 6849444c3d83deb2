import type { ClientCertBundle } from './authority';
import { getCertExpiry } from './expiry';

/** What a replica presents to nodes in place of a certificate of its own: issued by the primary, held in memory only. */
let identity: ClientCertBundle | null = null;

export interface IdentityStatus {
  ready: boolean;
  certRemainingHours: number | null;
  /** ISO-8601, UTC. */
  certNotAfter: string | null;
}

export const isPem = (text: unknown) => typeof text === 'string' && text.includes('-----BEGIN ');

export function installIdentity({
  caCert,
  syncCert,
  syncKey,
}: Record<'caCert' | 'syncCert' | 'syncKey', string>): void {
  if (![caCert, syncCert, syncKey].every(isPem)) throw new Error('同步身份材料不完整（缺少有效的 PEM）');
  identity = { caCert, cert: syncCert, key: syncKey };
}

export function clearIdentity(): void {
  identity = null;
}

export function identityStatus(): IdentityStatus {
  try {
    const { remainingHours, notAfter } = getCertExpiry(identity!.cert);
    return { ready: true, certRemainingHours: remainingHours, certNotAfter: notAfter.toISOString() };
  } catch {
    return { ready: false, certRemainingHours: null, certNotAfter: null };
  }
}

export const isIdentityExpired = () => (identityStatus().certRemainingHours ?? 0) < 0;

export function getIdentity(): ClientCertBundle {
  if (!identity) throw new Error('副本端尚未完成同步，客户端证书不可用。请检查网络后在同步设置中手动刷新');
  // A node would hang up without a word.
  if (isIdentityExpired())
    throw new Error('本机的同步证书已过期，无法连接节点。请打开主端电脑，待其上传后在设置中点击“立即同步”');
  return { ...identity };
}
