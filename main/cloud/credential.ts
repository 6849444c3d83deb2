import { textField } from '../core/checks';
import { openCredential, type CredentialTexts } from '../credential/open';

export interface CloudCredentialTexts extends CredentialTexts {
  missingField?: (field: string) => string;
}

/** The trimmed keys of a cloud credential, checked in the order of `fields`. */
export function openCloudCredential<Field extends string>(
  id: number,
  type: string,
  fields: readonly Field[],
  { missingField = (field) => `缺少 ${field} 配置`, ...texts }: CloudCredentialTexts = {},
): Record<Field, string> {
  const { config } = openCredential(id, type, texts);
  const keys = fields.map((field) => {
    const key = textField(config[field], { missing: missingField(field) });
    // An HTTP client would quote the whole header, signature included, in its error message.
    if (/[^ -~]/.test(key)) throw new Error(`${field} 含有中文等无效字符，请在凭证管理中重新填写`);
    return [field, key];
  });
  return Object.fromEntries(keys);
}
