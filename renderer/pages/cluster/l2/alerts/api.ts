import { httpStatus, l2, replyBehind } from '@/lib/agent';
import type { AlertPolicy, StoredPolicy } from './policy';

/** The mail account through which the L2 master sends. */
export interface SmtpSettings {
  host: string;
  /** Null while its box is empty. */
  port: number | null;
  username: string;
  password: string;
  from: string;
  use_tls: boolean;
}

/** All that the L2 master tells of that account. */
interface SmtpStatus {
  configured?: boolean | null;
  from?: string | null;
}

const SAVING = { refused: '保存失败', noReplyPrefix: '保存失败: ' };
const noReplyPrefix = '请求失败: ';

export const readSmtpStatus = () => l2().get<SmtpStatus | undefined>('/alert/smtp');

export const saveSmtp = (settings: SmtpSettings) => l2().put('/alert/smtp', settings, SAVING);

export const clearSmtp = () => l2().delete('/alert/smtp', { refused: '清除失败', noReplyPrefix });

/** Goes through the stored account, not through what the form holds. */
export async function sendTestMail(): Promise<void> {
  try {
    await l2().post('/alert/test', undefined, { refused: '发送失败', noReplyPrefix });
  } catch (failure) {
    if (replyBehind(failure)?.status !== 503) throw failure;
    throw new Error('邮件队列已满，请稍后重试', { cause: failure });
  }
}

/** Nothing when the L2 master has none yet. */
export const readAlertPolicy = () =>
  l2().get<StoredPolicy | undefined>('/alert/config', { refused: httpStatus });

export const saveAlertPolicy = (policy: AlertPolicy) => l2().put('/alert/config', policy, SAVING);
