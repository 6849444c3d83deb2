import { splitAddress } from '@bridge/address';
import { isPort, optionalText, requiredText, textField } from '../core/checks';
import { validateCredentialId } from '../credential/checks';
import { openCredential, type CredentialTexts } from '../credential/open';
import type { SshTarget } from './connect';

/** The types of credential that may run commands and shells. */
export const SHELL_TYPES = ['ssh', 'ssh-terminal'];

const isText = (value: unknown): value is string => typeof value === 'string';

function checkPort(value: unknown, invalid = '参数 port 必须是 1-65535 之间的正整数'): number {
  const port = value ?? 22;
  if (!isPort(port)) throw new Error(invalid);
  return port;
}

/** A port that was typed behind the host is the one that was meant. */
function addressOf(typed: string, port: unknown, invalidPort?: string): Pick<SshTarget, 'host' | 'port'> {
  const address = splitAddress(typed);
  return { host: address.host, port: checkPort(address.port ? Number(address.port) : port, invalidPort) };
}

/** The host of a stored credential with whichever secrets it holds, and the configuration that it comes from. */
export function openSshCredential(id: number, types: readonly string[], texts: CredentialTexts) {
  const { config } = openCredential(id, types, texts);
  const host = textField(config.host, { missing: '凭证配置缺少主机地址(host)' });
  const target: SshTarget = {
    username: textField(config.username, { missing: '凭证配置缺少用户名(username)' }),
    ...addressOf(host, config.port, '凭证配置中 port 必须是 1-65535 之间的整数'),
    password: textField(config.password),
    privateKey: textField(config.privateKey),
  };
  return { target, config };
}

/** The host of a stored credential, when commands may run with it. */
export function resolveFromCredential(credentialId: unknown): SshTarget {
  const id = validateCredentialId(credentialId);
  const credential = openCredential(id, SHELL_TYPES, {
    missing: `凭证 ID ${id} 不存在`,
    wrongType: '该凭证类型不支持 SSH 任务执行',
    invalidConfig: null,
  });

  const { host, username, port, password, privateKey, authMethod = 'password' } = credential.config;
  for (const [name, value] of Object.entries({ host, username }))
    if (value && !isText(value)) throw new Error(`凭证配置中 ${name} 必须是字符串类型`);
  const target = {
    host: textField(host),
    username: textField(username),
    password: textField(password),
    privateKey: textField(privateKey),
  };
  const missing = [
    !target.host && '主机地址(host)',
    !target.username && '用户名(username)',
    authMethod === 'password' && !target.password && '密码(password)',
    authMethod === 'key' && !target.privateKey && '私钥(privateKey)',
  ].filter(Boolean);
  if (missing.length) throw new Error(`凭证「${credential.name}」配置不完整，缺少：${missing.join('、')}`);
  return { ...target, ...addressOf(target.host, port) };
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
  return { ...target, ...addressOf(target.host, fields.port) };
}
