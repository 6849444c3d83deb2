import { optionalText, requiredText } from '../core/checks';
import { validateCredentialId } from '../credential/checks';
import { openCredential } from '../credential/open';
import type { SshTarget } from './connect';

const COMMAND_TYPES = ['ssh', 'ssh-terminal'];

const isText = (value: unknown): value is string => typeof value === 'string';
const trimmed = (value: unknown) => (isText(value) ? value.trim() : '');

function checkPort(value: unknown): number {
  const port = value ?? 22;
  if (typeof port !== 'number' || !Number.isInteger(port) || port < 1 || port > 65535)
    throw new Error('参数 port 必须是 1-65535 之间的正整数');
  return port;
}

/** The host of a stored credential, when commands may run with it. */
export function resolveFromCredential(credentialId: unknown): SshTarget {
  const id = validateCredentialId(credentialId);
  const credential = openCredential(id, COMMAND_TYPES, {
    missing: `凭证 ID ${id} 不存在`,
    wrongType: '该凭证类型不支持 SSH 任务执行',
    invalidConfig: null,
  });

  const { host, username, port, password, privateKey, authMethod = 'password' } = credential.config;
  for (const [name, value] of Object.entries({ host, username }))
    if (value && !isText(value)) throw new Error(`凭证配置中 ${name} 必须是字符串类型`);
  const target = {
    host: trimmed(host),
    username: trimmed(username),
    password: trimmed(password),
    privateKey: trimmed(privateKey),
  };
  const missing = [
    !target.host && '主机地址(host)',
    !target.username && '用户名(username)',
    authMethod === 'password' && !target.password && '密码(password)',
    authMethod === 'key' && !target.privateKey && '私钥(privateKey)',
  ].filter(Boolean);
  if (missing.length) throw new Error(`凭证「${credential.name}」配置不完整，缺少：${missing.join('、')}`);
  return { ...target, port: checkPort(port) };
}

/** The host that a window names itself. */
export function resolveFromFields(fields: Record<string, unknown>): SshTarget {
  const target = {
    host: requiredText(fields.host, 'host').trim(),
    username: requiredText(fields.username, 'username').trim(),
    password: optionalText(fields.password, 'password').trim(),
    privateKey: optionalText(fields.privateKey, 'privateKey').trim(),
  };
  if (!target.password && !target.privateKey) throw new Error('缺少 password 或 privateKey');
  return { ...target, port: checkPort(fields.port) };
}
