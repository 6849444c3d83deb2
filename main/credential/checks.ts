import { isObject, membersOf, positiveInt, textField } from '../core/checks';

const CONFIG_MAX = 65535;

/** For every feature that is given a credential by a window. */
export const validateCredentialId = (value: unknown) =>
  positiveInt(value, 'credentialId 必须是正整数', '缺少参数 credentialId');

/** The page names a row of its own list, so that only a number counts. */
export function checkId(value: unknown): number {
  if (value === undefined || value === null) throw new Error('缺少参数 id');
  if (typeof value !== 'number' || !Number.isInteger(value) || value <= 0 || String(value).length > 16)
    throw new Error('id 必须是正整数且不超过 16 位');
  return value;
}

export const checkName = (value: unknown) =>
  textField(value, { missing: 'name 不能为空', max: 255, tooLong: 'name 长度不能超过 255 字符' });

export function validateType(value: unknown): string {
  const type = textField(value, { missing: 'type 不能为空' });
  if (!/^[a-z][a-z0-9-]{0,49}$/.test(type))
    throw new Error('type 格式不合法（仅支持小写字母、数字、连字符，且以字母开头）');
  return type;
}

function checkLength(config: string): string {
  if (config.length > CONFIG_MAX) throw new Error(`config 长度不能超过 ${CONFIG_MAX} 字符`);
  return config;
}

/** A new credential's settings as JSON text. */
export const configText = (value: unknown) =>
  checkLength(typeof value === 'string' ? value : JSON.stringify(value ?? {}));

/** The same for a change, which must not put anything in place of settings that work. */
function changedConfigText(value: unknown): string {
  const text = configText(value);
  if (typeof value !== 'string') {
    if (!isObject(value)) throw new Error('config 类型不合法');
    return text;
  }
  try {
    JSON.parse(text);
  } catch {
    throw new Error('config 不是合法的 JSON');
  }
  return text;
}

export interface CredentialChange {
  name?: string;
  type?: string;
  config?: string;
  enabled?: 0 | 1;
}

export const asFlag = (value: unknown) => (value ? 1 : 0);

/** Takes what a change may touch and leaves out everything else. */
export function validateUpdate(value: unknown): CredentialChange {
  const { name, type, config, enabled } = membersOf(value);
  const change: CredentialChange = {};
  if (name !== undefined) change.name = checkName(name);
  if (type !== undefined) change.type = validateType(type);
  if (config !== undefined) change.config = changedConfigText(config);
  if (enabled !== undefined) change.enabled = asFlag(enabled);
  return change;
}
