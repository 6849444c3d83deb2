import { isObject, membersOf } from '../core/checks';
import { parseJson } from '../core/json';
import { detail, type CredentialRecord } from './store';

/** The error message for each way in which a credential can be of no use. */
export interface CredentialTexts {
  missing?: string;
  wrongType?: string;
  disabled?: string;
  /** With null, an unreadable configuration counts as an empty one. */
  invalidConfig?: string | null;
}

export interface OpenCredential extends Omit<CredentialRecord, 'config'> {
  config: Record<string, unknown>;
}

/**
 * A credential that exists, has one of the types and is enabled, with its configuration parsed. With null for the
 * types, the caller judges the type itself.
 */
export function openCredential(
  id: number,
  types: string | readonly string[] | null,
  texts: CredentialTexts = {},
): OpenCredential {
  const credential = detail(id);
  if (!credential) throw new Error(texts.missing ?? '凭证不存在');
  if (types && ![types].flat().includes(credential.type))
    throw new Error(texts.wrongType ?? '不支持的凭证类型');
  if (!credential.enabled) throw new Error(texts.disabled ?? '该凭证已被禁用');
  const config = parseJson(credential.config);
  if (!isObject(config) && texts.invalidConfig !== null)
    throw new Error(texts.invalidConfig ?? '凭证配置数据无效');
  return { ...credential, config: membersOf(config) };
}
