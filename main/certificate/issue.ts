import { newKeyPair } from './key-pair';

/** Two PEM texts: a PKCS#1 private key and its certificate. */
export interface KeyAndCertificate {
  key: string;
  cert: string;
}

export interface CertificateProfile {
  purpose: 'authority' | 'client' | 'server';
  commonName: string;
  organization?: string;
  notBefore: Date;
  notAfter: Date;
  /** The name or address by which a server is reached. */
  host?: string;
  /** Signs itself when there is none. */
  issuer?: KeyAndCertificate;
  modulusLength?: number;
}

/** Makes a key pair and a certificate for it. */
export async function issueCertificate(profile: CertificateProfile): Promise<KeyAndCertificate> {
  const [{ publicKey, privateKey: key }, { encodeCertificate }] = await Promise.all([
    newKeyPair(profile.modulusLength),
    import('./encode'),
  ]);
  return { key, cert: await encodeCertificate(profile, publicKey, profile.issuer?.key ?? key) };
}
