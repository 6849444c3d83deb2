/*
 * Offers encryption to the pages: its status, switching it on and switching it off. Status is
 * answered directly, while a switch is checked here and then runs as a task that cannot be
 * cancelled, with the request returning the task id.
 */
import { safe, type DisableMode } from '@bridge/safe';
import type { TaskRecord } from '@bridge/task';
import { membersOf, textField } from '../core/checks';
import { handle } from '../core/ipc';
import { logger } from '../core/logger';
import { checkStatus } from '../secrets/master-key';
import { resumeSync } from '../sync/modes';
import { startTask, type TaskExecutor } from '../task/manager';
import { disableEncryption, enableEncryption, refuseWhenOff, refuseWhenOn } from './switch';

const DISABLE_MODES: Record<DisableMode, string> = {
  device: '设备验证',
  password: '恢复密钥',
  discard: '放弃数据',
};
const PASSWORD_MAX_LENGTH = 1024;

/**
 * Looks at own keys only, so that an inherited name such as "toString" is no mode.
 */
const isDisableMode = (mode: unknown): mode is DisableMode => Object.hasOwn(DISABLE_MODES, String(mode));

function validatePassword(value: unknown, missing: string): string {
  // Has to come before the length check, whose cast relies on the value being a string.
  const password = textField(value, { missing });
  // Counted with the blanks that are taken off.
  if ((value as string).length > PASSWORD_MAX_LENGTH)
    throw new Error(`password 长度不能超过 ${PASSWORD_MAX_LENGTH} 字符`);
  return password;
}

/**
 * The data of the task carry at most the mode. The password reaches the job only through its
 * closure and so stays out of the task record.
 */
function start(title: string, name: string, type: string, data: { mode?: DisableMode }, job: TaskExecutor) {
  const ended = ({ id, status, message }: TaskRecord) => {
    if (status === 'completed') logger.info(title, `任务完成: ${id}`);
    else logger.error(title, `任务失败: ${id} - ${message}`);
    // Runs after a failure as well as after success.
    resumeSync();
  };
  const id = startTask({ name, type, data, job, logTitle: title, cancellable: false, ended });
  logger.info(title, `任务已创建: ${id}${data.mode ? `（${data.mode}）` : ''}`);
  return id;
}

export function registerSafeIpc(): void {
  handle(safe.safeStatus, checkStatus);
  handle(safe.safeEnable, (given) => {
    const password = validatePassword(given, '缺少参数 password');
    // Gives the caller the refusal at once instead of a failed task. The job checks again, because
    // the state can change before its turn.
    refuseWhenOn();
    return start('启用加密', '启用数据加密', 'safe-enable', {}, (_id, _signal, onProgress, addLog) =>
      enableEncryption(password, onProgress, addLog),
    );
  });
  handle(safe.safeDisable, (given) => {
    const choice = membersOf(given);
    const { mode } = choice;
    if (!isDisableMode(mode))
      throw new Error(`缺少参数 mode，可选值: ${Object.keys(DISABLE_MODES).join(', ')}`);
    // Comes before the password check: while encryption is off, that is the error reported, even
    // if the password is missing too.
    refuseWhenOff(mode);
    const password =
      mode === 'password' ? validatePassword(choice.password, '恢复密钥模式下必须提供 password') : '';
    const name = `关闭加密（${DISABLE_MODES[mode]}）`;
    return start('关闭加密', name, 'safe-disable', { mode }, (_id, _signal, onProgress, addLog) =>
      disableEncryption(mode, password, onProgress, addLog),
    );
  });
}
