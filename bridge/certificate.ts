import { request } from './declare';
import type { DnsProviderCode } from './dns';

/** A stored certificate without its texts. */
export interface CertificateSummary {
  id: number;
  name: string;
  /** The JSON text of the list of names that it covers. */
  domains: string;
  /** In the desktop's local time: 2027-03-07 21:05:00. */
  expiresAt: string;
  issuer: string;
  /** ISO-8601, UTC. */
  createdAt: string;
  updatedAt: string;
}

export interface CertificateRecord extends CertificateSummary {
  /** May hold a whole chain. */
  pem: string;
  /** The private key, readable. */
  key: string;
}

export const CERTIFICATE_NAME_LENGTH = 64;
export const HOST_NAME_LENGTH = 253;
export const SELF_SIGNED_DAYS = [90, 365, 1095, 1825, 3650] as const;

export interface SelfSignedParams {
  name: string;
  /** A domain name or an IP address. */
  host: string;
  days: number;
}

/** A zone, and a host record in it. */
export interface AcmeName {
  domain: string;
  host: string;
}

/** The TXT record that proves control of a name. */
export interface ChallengePreview {
  identifier: string;
  /** Relative to the zone. */
  txtHost: string;
  txtValue: string;
}

export interface AcmeApplication extends AcmeName {
  /** Whether the console publishes the TXT record, which takes a credential and its provider, or the operator does. */
  mode: 'auto' | 'manual';
  name: string;
  credentialId?: number;
  provider?: DnsProviderCode;
  /** Rainyun addresses a zone by its id. */
  domainId?: number;
}

/** The one name that a certificate is requested for; empty without a domain. */
export function nameToCertify({ domain, host }: AcmeName): string {
  const [zone, record] = [domain.trim(), host.trim()];
  return !zone || !record || record === '@' ? zone : `${record}.${zone}`;
}

export const certificate = {
  /** A name that is taken gets a random suffix. */
  certificateCreate:
    request<(data: Pick<CertificateRecord, 'name' | 'pem' | 'key'>) => CertificateRecord>(
      'certificate:create',
    ),
  certificateDetail: request<(id: number) => CertificateRecord>('certificate:detail'),
  /** Newest first. */
  certificateSimpleList: request<() => CertificateSummary[]>('certificate:simpleList'),
  certificateDelete: request<(id: number) => { success: true }>('certificate:delete'),
  certificateSelfSigned: request<(params: SelfSignedParams) => CertificateRecord>('certificate:selfSigned'),
  /** Returns the records to publish by hand before a manual application for the same name. */
  certificateAcmeOrder:
    request<(name: AcmeName) => { challenges: ChallengePreview[] }>('certificate:acmeOrder'),
  /** Starts a task that ends with the certificate in the store. */
  certificateAcmeApply:
    request<(application: AcmeApplication) => { taskId: string }>('certificate:acmeApply'),
};
