import { isPlainObject, optionalText, requiredText } from '../core/checks';
import { logger } from '../core/logger';
import { startTask } from '../task/manager';
import { createSshExecutor } from './command';
import { resolveFromCredential, resolveFromFields } from './target';

const MAX_COMMAND_BYTES = 65_536;
const MAX_NAME_LENGTH = 200;

/** Install commands carry the private key of the server they install; the task list shows what a record holds. */
const withoutSecrets = (command: string) =>
  command.replace(/\b(CERT_KEY_B64=)('[^']*'|"[^"]*"|[^\s;&|]*)/g, "$1'***'");

/** Runs a command on a host as a task and returns the task's id at once. */
export function createSshTask(params: unknown = {}): string {
  if (!isPlainObject(params)) throw new Error('参数 params 必须是对象类型');
  const command = requiredText(params.command, 'command');
  if (Buffer.byteLength(command) > MAX_COMMAND_BYTES) throw new Error('参数 command 体积不能超过 64KB');
  const givenName = optionalText(params.name, 'name');
  if (givenName.length > MAX_NAME_LENGTH) throw new Error(`参数 name 长度不能超过 ${MAX_NAME_LENGTH} 字符`);

  const { credentialId } = params;
  const isStored = credentialId !== undefined && credentialId !== null && credentialId !== '';
  const target = isStored ? resolveFromCredential(credentialId) : resolveFromFields(params);
  const { host, port, username } = target;
  const name = givenName || `SSH ${username}@${host}`;
  logger.info('任务管理', `创建SSH任务: ${name} (${host})`);
  return startTask({
    name,
    type: 'ssh',
    data: { host, port, username, command: withoutSecrets(command) },
    job: createSshExecutor({ ...target, command, asRoot: params.asRoot === true }),
    logTitle: 'SSH 任务执行异常',
  });
}
