import { X509Certificate } from 'node:crypto';
import { messageOf } from '../core/ipc';

interface ParsedCertificate {
  domains: string[];
  expiresAt: string;
  issuer: string;
}

/** What a reader finds, before it takes the form in which it is stored. */
export interface CertificateFields {
  /** The common name, then the alternative names. */
  names: (string | undefined)[];
  notAfter: Date | string;
  issuer: string;
}

const COMMON_NAME = /(?:^| \+ )CN\s*=(.*)$/im;
const ALTERNATIVE_NAME = /^(?:DNS|IP Address):(.*)$/;

function parseWithCrypto(pem: string): CertificateFields {
  const { subject = '', subjectAltName = '', validTo, issuer = '' } = new X509Certificate(pem);
  const alternativeNames = subjectAltName.split(',').map((entry) => ALTERNATIVE_NAME.exec(entry.trim())?.[1]);
  return { names: [COMMON_NAME.exec(subject)?.[1]?.trim(), ...alternativeNames], notAfter: validTo, issuer };
}

async function readFields(pem: string): Promise<CertificateFields> {
  try {
    return parseWithCrypto(pem);
  } catch {
    const { parseWithToolkit } = await import('./parse-toolkit');
    return parseWithToolkit(pem);
  }
}

function localTime(time: Date | string): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return String(time);
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return `${day.map((part) => String(part).padStart(2, '0')).join('-')} ${date.toTimeString().slice(0, 8)}`;
}

/** Reads the first certificate of a text. */
export async function parseCertificate(pem: string): Promise<ParsedCertificate> {
  try {
    const { names, notAfter, issuer } = await readFields(pem);
    const domains = new Set(names.filter((name): name is string => Boolean(name)));
    return { domains: [...domains], expiresAt: localTime(notAfter), issuer };
  } catch (error) {
    throw new Error(`证书解析失败: ${messageOf(error)}`, { cause: error });
  }
}
