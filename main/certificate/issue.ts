import { createPrivateKey, randomBytes, webcrypto } from 'node:crypto';
import { isIP } from 'node:net';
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

type Toolkit = typeof import('./toolkit');

const SIGNATURE = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' };

export function buildAltNames(toolkit: Toolkit, hostname = '') {
  const value = hostname.trim();
  if (!value) return [];
  return [new toolkit.SubjectAlternativeNameExtension([{ type: isIP(value) ? 'ip' : 'dns', value }])];
}

function extensionsOf(toolkit: Toolkit, { purpose, host }: CertificateProfile) {
  const { BasicConstraintsExtension, ExtendedKeyUsageExtension, KeyUsagesExtension } = toolkit;
  const { ExtendedKeyUsage, KeyUsageFlags } = toolkit;
  const signAndAgree = KeyUsageFlags.digitalSignature | KeyUsageFlags.keyEncipherment;
  switch (purpose) {
    case 'authority':
      return [
        new BasicConstraintsExtension(true),
        new KeyUsagesExtension(
          KeyUsageFlags.keyCertSign | KeyUsageFlags.cRLSign | KeyUsageFlags.digitalSignature,
        ),
      ];
    case 'client':
      return [
        new ExtendedKeyUsageExtension([ExtendedKeyUsage.clientAuth]),
        new KeyUsagesExtension(signAndAgree),
      ];
    case 'server':
      return [
        new BasicConstraintsExtension(false),
        new KeyUsagesExtension(signAndAgree),
        new ExtendedKeyUsageExtension([ExtendedKeyUsage.serverAuth]),
        ...buildAltNames(toolkit, host),
      ];
  }
}

/** Positive and, at 124 random bits, unique. */
function newSerialNumber(): string {
  // A leading bit that is never set keeps it positive, one that always is keeps its length.
  return `4${randomBytes(16).toString('hex').slice(1)}`;
}

const signingKeyOf = (pem: string) =>
  webcrypto.subtle.importKey(
    'pkcs8',
    createPrivateKey(pem).export({ type: 'pkcs8', format: 'der' }),
    SIGNATURE,
    false,
    ['sign'],
  );

/** Makes a key pair and a certificate for it. */
export async function issueCertificate(profile: CertificateProfile): Promise<KeyAndCertificate> {
  const [{ publicKey, privateKey }, toolkit] = await Promise.all([
    newKeyPair(profile.modulusLength),
    import('./toolkit'),
  ]);
  const { commonName, organization, issuer, notBefore, notAfter } = profile;
  const subject = new toolkit.Name([{ CN: [commonName] }, ...(organization ? [{ O: [organization] }] : [])]);
  const certificate = await toolkit.X509CertificateGenerator.create(
    {
      serialNumber: newSerialNumber(),
      subject,
      // Peers compare the issuer with the authority's subject byte by byte.
      issuer: issuer ? new toolkit.X509Certificate(issuer.cert).subjectName : subject,
      notBefore,
      notAfter,
      publicKey: new Uint8Array(publicKey),
      signingKey: await signingKeyOf(issuer?.key ?? privateKey),
      signingAlgorithm: SIGNATURE,
      extensions: extensionsOf(toolkit, profile),
    },
    webcrypto as Crypto,
  );
  return { key: privateKey, cert: certificate.toString('pem') };
}
