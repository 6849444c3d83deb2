import { AsnConvert } from '@peculiar/asn1-schema';
import { Certificate, id_ce_subjectAltName, SubjectAlternativeName, type Name } from '@peculiar/asn1-x509';
import type { CertificateFields } from './parse';

const COMMON_NAME = '2.5.4.3';
const ORGANIZATION = '2.5.4.10';
const FIRST_CERTIFICATE = /-----BEGIN CERTIFICATE-----([^-]+)-----END CERTIFICATE-----/;

const attributeOf = (name: Name, type: string) =>
  [...name]
    .flatMap((attributes) => [...attributes])
    .find((attribute) => attribute.type === type)
    ?.value.toString();

function decode(base64: string): Certificate {
  try {
    return AsnConvert.parse(Buffer.from(base64, 'base64'), Certificate);
  } catch (error) {
    throw new Error('证书内容已损坏或不是 X.509 证书', { cause: error });
  }
}

/** More lenient than the runtime's parser: it also reads a text whose line breaks were lost in pasting. */
export function parseWithToolkit(pem: string): CertificateFields {
  const [, base64] = FIRST_CERTIFICATE.exec(pem) ?? [];
  if (!base64) throw new Error('证书内容不完整');
  const { subject, issuer, validity, extensions } = decode(base64).tbsCertificate;
  const extension = extensions?.find(({ extnID }) => extnID === id_ce_subjectAltName);
  const alternativeNames = extension
    ? [...AsnConvert.parse(extension.extnValue, SubjectAlternativeName)]
    : [];
  return {
    names: [
      attributeOf(subject, COMMON_NAME),
      ...alternativeNames.map(({ dNSName, iPAddress }) => dNSName ?? iPAddress),
    ],
    notAfter: validity.notAfter.getTime(),
    issuer: [attributeOf(issuer, ORGANIZATION), attributeOf(issuer, COMMON_NAME)].filter(Boolean).join(', '),
  };
}
