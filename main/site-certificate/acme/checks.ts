/*
 * Turns unchecked request data into a certificate name or a full application, throwing a message
 * for the user at the first field that fails. checkApplication passes its data through checkName,
 * so both accept the same names.
 */
import {
  CERTIFICATE_NAME_LENGTH,
  HOST_NAME_LENGTH,
  nameToCertify,
  type AcmeApplication,
  type AcmeName,
} from '@bridge/certificate';
import { DNS_ACCOUNTS } from '@bridge/dns';
import { membersOf, textField } from '../../core/checks';
import { validateCredentialId } from '../../credential/checks';
import { asciiName } from '../../dns/checks';

/** In ASCII form, the only one that authorities and name servers know. */
export function checkName(data: unknown): AcmeName {
  const given = membersOf(data);
  const domain = textField(given.domain, {
    missing: '缺少参数 domain',
    max: HOST_NAME_LENGTH,
    tooLong: 'domain 长度不能超过 253 个字符',
  });
  const zone = asciiName(domain);
  const name = asciiName(nameToCertify({ domain, host: textField(given.host) }));
  if (!name) throw new Error('域名格式不正确');
  return { domain: zone, host: name.slice(0, -zone.length - 1) };
}

export function checkApplication(data: unknown): AcmeApplication {
  const given = membersOf(data);
  const { mode } = given;
  if (mode !== 'auto' && mode !== 'manual') throw new Error('mode 必须为 auto 或 manual');
  const { domain, host } = checkName(given);
  const name = textField(given.name, {
    missing: '缺少参数 name',
    max: CERTIFICATE_NAME_LENGTH,
    tooLong: 'name 长度不能超过 64 个字符',
  });
  // Manual mode ends here, so a provider or credential sent along is neither checked nor passed
  // on.
  if (mode === 'manual') return { mode, name, domain, host };

  const credentialId = validateCredentialId(given.credentialId);
  // Compares with the listed values instead of looking up a key, so an inherited property name
  // such as constructor finds nothing.
  const provider = Object.values(DNS_ACCOUNTS).find((known) => known === given.provider);
  if (!provider) throw new Error('auto 模式 provider 无效（仅支持 aliyun / tencent / rainyun）');
  // It becomes a part of a path, so anything but a number counts as missing.
  const domainId = Number(given.domainId) || undefined;
  return { mode, name, domain, host, credentialId, provider, domainId };
}
