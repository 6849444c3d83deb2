import { CLIENT_CERT_RENEW_THRESHOLD_HOURS, getCertExpiry, HOUR } from '../certificate/expiry';
import { issueCertificate, type KeyAndCertificate } from '../certificate/issue';
import { inTurn } from '../core/in-turn';
import { logger } from '../core/logger';
import { fingerprintPem } from './key-pair';
import { clampValidityDays, getSyncCert, setSyncCert, type SyncCertRecord } from './store';

const oneAtATime = inTurn();

/** Renewed each day, so that every upload leaves replicas at least the days that the operator chose. */
const SPARE_DAYS = 1;

/** The identity with which replicas reach the nodes of this authority. */
export function issueSyncClientCert(
  ca: KeyAndCertificate,
  validityDays: unknown,
): Promise<KeyAndCertificate> {
  const now = Date.now();
  return issueCertificate({
    purpose: 'client',
    commonName: 'KVR Controller',
    notBefore: new Date(now - CLIENT_CERT_RENEW_THRESHOLD_HOURS * HOUR),
    notAfter: new Date(now + (clampValidityDays(validityDays) + SPARE_DAYS) * 24 * HOUR),
    issuer: ca,
  });
}

function lastsLongEnough({ cert, days }: SyncCertRecord, validityDays: number): boolean {
  try {
    return days === validityDays && getCertExpiry(cert).remainingHours > validityDays * 24;
  } catch {
    return false;
  }
}

/** The stored certificate, or a new one when it runs out or another authority signed it. */
export const ensureSyncCert = (ca: KeyAndCertificate, validityDays: number): Promise<SyncCertRecord> =>
  oneAtATime(async () => {
    const days = clampValidityDays(validityDays);
    const caFp = fingerprintPem(ca.cert);
    const stored = getSyncCert();
    if (stored?.cert && stored.key && stored.caFp === caFp && lastsLongEnough(stored, days)) return stored;
    const issued = await issueSyncClientCert(ca, days);
    const record = { ...issued, issuedAt: new Date().toISOString(), days, caFp };
    setSyncCert(record);
    logger.info('多端协同', `已签发同步证书（有效期 ${days} 天）`);
    return record;
  });
