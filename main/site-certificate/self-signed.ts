import { isIPv6 } from 'node:net';
import {
  CERTIFICATE_NAME_LENGTH,
  HOST_NAME_LENGTH,
  SELF_SIGNED_DAYS,
  type SelfSignedParams,
} from '@bridge/certificate';
import { HOUR } from '../certificate/expiry';
import { issueCertificate } from '../certificate/issue';
import { isObject, textField } from '../core/checks';

/** A certificate holds its names in ASCII: it would garble any other text. */
const ASCII_WORD = /^[!-~]+$/;

/** With its brackets, an IPv6 address would become a DNS name that no client accepts. */
function withoutBrackets(host: string): string {
  const [, inner = ''] = /^\[(.+)\]$/.exec(host) ?? [];
  return isIPv6(inner) ? inner : host;
}

export function validateSelfSignedParams(params: unknown): SelfSignedParams {
  if (!isObject(params)) throw new Error('缺少参数');
  const name = textField(params.name, {
    missing: '请输入证书名称',
    max: CERTIFICATE_NAME_LENGTH,
    tooLong: '证书名称长度不能超过 64 个字符',
  });
  const host = textField(params.host, {
    missing: '请输入域名或 IP',
    max: HOST_NAME_LENGTH,
    tooLong: '域名/IP 长度不能超过 253 个字符',
  });
  if (!ASCII_WORD.test(host)) throw new Error('域名/IP 不能包含空格或无效字符');
  const days = SELF_SIGNED_DAYS.find((allowed) => allowed === Number(params.days));
  if (!days) throw new Error('有效期参数无效');
  return { name, host: withoutBrackets(host), days };
}

export async function generateSelfSignedCert({ host, days }: Omit<SelfSignedParams, 'name'>) {
  const now = Date.now();
  const { cert, key } = await issueCertificate({
    purpose: 'server',
    commonName: host,
    organization: 'Self-Signed',
    host,
    notBefore: new Date(now),
    notAfter: new Date(now + days * 24 * HOUR),
    modulusLength: 2048,
  });
  return { pem: cert, key };
}
