import { X509Certificate } from 'node:crypto';

/** A certificate with fewer hours left is due for renewal. */
export const CLIENT_CERT_RENEW_THRESHOLD_HOURS = 20;
export const HOUR = 3_600_000;

export interface CertExpiry {
  notBefore: Date;
  notAfter: Date;
  /** Negative once expired. */
  remainingHours: number;
  isExpired: boolean;
  shouldRenew: boolean;
}

/** The last certificate asked for. Every request to a node asks, and parsing one takes longer than the request. */
let latest = { pem: '', validFrom: '', validTo: '' };

function validityOf(pem: string) {
  if (latest.pem !== pem) {
    const { validFrom, validTo } = new X509Certificate(pem);
    latest = { pem, validFrom, validTo };
  }
  return latest;
}

export function getCertExpiry(pem: string): CertExpiry {
  const { validFrom, validTo } = validityOf(pem);
  const notAfter = new Date(validTo);
  const remainingHours = (notAfter.getTime() - Date.now()) / HOUR;
  return {
    notBefore: new Date(validFrom),
    notAfter,
    remainingHours,
    isExpired: remainingHours <= 0,
    shouldRenew: remainingHours < CLIENT_CERT_RENEW_THRESHOLD_HOURS,
  };
}
