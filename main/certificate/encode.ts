import { randomBytes, sign, X509Certificate } from 'node:crypto';
import { isIP } from 'node:net';
import { promisify } from 'node:util';
import { AsnConvert, OctetString } from '@peculiar/asn1-schema';
import {
  AlgorithmIdentifier,
  AttributeTypeAndValue,
  AttributeValue,
  BasicConstraints,
  Certificate,
  ExtendedKeyUsage,
  Extension,
  Extensions,
  GeneralName,
  id_ce_basicConstraints,
  id_ce_extKeyUsage,
  id_ce_keyUsage,
  id_ce_subjectAltName,
  id_kp_clientAuth,
  id_kp_serverAuth,
  KeyUsage,
  KeyUsageFlags,
  Name,
  RelativeDistinguishedName,
  SubjectAlternativeName,
  SubjectPublicKeyInfo,
  TBSCertificate,
  Validity,
  Version,
} from '@peculiar/asn1-x509';
import type { CertificateProfile } from './issue';

const COMMON_NAME = '2.5.4.3';
const ORGANIZATION = '2.5.4.10';
const SHA256_WITH_RSA = new AlgorithmIdentifier({ algorithm: '1.2.840.113549.1.1.11', parameters: null });

const SIGN_AND_AGREE = KeyUsageFlags.digitalSignature | KeyUsageFlags.keyEncipherment;
const SIGN_CERTIFICATES = KeyUsageFlags.keyCertSign | KeyUsageFlags.cRLSign | KeyUsageFlags.digitalSignature;

const extension = (extnID: string, value: unknown) =>
  new Extension({ extnID, extnValue: new OctetString(AsnConvert.serialize(value)) });
const keyUsage = (flags: number) => extension(id_ce_keyUsage, new KeyUsage(flags));
const extendedKeyUsage = (purpose: string) => extension(id_ce_extKeyUsage, new ExtendedKeyUsage([purpose]));
const basicConstraints = (cA: boolean) => extension(id_ce_basicConstraints, new BasicConstraints({ cA }));

function buildAltNames(hostname = ''): Extension[] {
  const host = hostname.trim();
  if (!host) return [];
  const name = new GeneralName(isIP(host) ? { iPAddress: host } : { dNSName: host });
  return [extension(id_ce_subjectAltName, new SubjectAlternativeName([name]))];
}

function extensionsFor({ purpose, host }: CertificateProfile): Extension[] {
  switch (purpose) {
    case 'authority':
      return [basicConstraints(true), keyUsage(SIGN_CERTIFICATES)];
    case 'client':
      return [extendedKeyUsage(id_kp_clientAuth), keyUsage(SIGN_AND_AGREE)];
    case 'server':
      return [
        basicConstraints(false),
        keyUsage(SIGN_AND_AGREE),
        extendedKeyUsage(id_kp_serverAuth),
        ...buildAltNames(host),
      ];
  }
}

function subjectOf({ commonName, organization }: CertificateProfile): Name {
  const part = (type: string, utf8String: string) =>
    new RelativeDistinguishedName([
      new AttributeTypeAndValue({ type, value: new AttributeValue({ utf8String }) }),
    ]);
  return new Name([
    part(COMMON_NAME, commonName),
    ...(organization ? [part(ORGANIZATION, organization)] : []),
  ]);
}

/** The leading byte keeps it positive, the random ones unique. */
function newSerialNumber(): ArrayBuffer {
  const serial = new Uint8Array(randomBytes(17));
  serial[0] = 1;
  return serial.buffer;
}

/** The certificate of a public key, signed with the issuer's key. */
export async function encodeCertificate(
  profile: CertificateProfile,
  publicKey: Buffer,
  signingKey: string,
): Promise<string> {
  const { issuer, notBefore, notAfter } = profile;
  const subject = subjectOf(profile);
  const tbsCertificate = new TBSCertificate({
    version: Version.v3,
    serialNumber: newSerialNumber(),
    signature: SHA256_WITH_RSA,
    // Taken over as it is written: some peers compare the names byte by byte.
    issuer: issuer
      ? AsnConvert.parse(new X509Certificate(issuer.cert).raw, Certificate).tbsCertificate.subject
      : subject,
    validity: new Validity({ notBefore, notAfter }),
    subject,
    subjectPublicKeyInfo: AsnConvert.parse(publicKey, SubjectPublicKeyInfo),
    extensions: new Extensions(extensionsFor(profile)),
  });
  const signed = Buffer.from(AsnConvert.serialize(tbsCertificate));
  const signature = await promisify(sign)('sha256', signed, signingKey);
  const certificate = new Certificate({
    tbsCertificate,
    signatureAlgorithm: SHA256_WITH_RSA,
    signatureValue: new Uint8Array(signature).buffer,
  });
  return new X509Certificate(Buffer.from(AsnConvert.serialize(certificate))).toString();
}
