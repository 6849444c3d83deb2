import { ElMessage, ElMessageBox } from 'element-plus';
import { isFault } from '@bridge/fault';
import { INITIAL_FOCUS } from './initialFocus';
import { logPageError } from './pageError';

const BRIDGE_PREFIX = /^Error invoking remote method '[^']*':\s*(Error(?::\s*|$))?/;

/** What to show for a failed call: its message without the bridge's prefix, or `fallback` for a fault of the console. */
export function cleanIpcError(error: unknown, fallback: string): string {
  if (isFault(error)) logPageError(error);
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : '';
  const [prefix, plainError] = BRIDGE_PREFIX.exec(text) ?? [''];
  const reason = text.slice(prefix.length).trim();
  // Only the bridge puts an error's name into its text; a server's own reason may begin with such a word.
  const isOwnFault = isFault(error) || (prefix && !plainError && isFault(reason));
  return (!isOwnFault && reason) || fallback;
}

/** The same work, whose error message begins with `prefix`: `withPrefix('保存失败: ', save())`. */
export async function withPrefix<Result>(prefix: string, work: Promise<Result>): Promise<Result> {
  try {
    return await work;
  } catch (failure) {
    throw new Error(prefix + cleanIpcError(failure, '请求失败'), { cause: failure });
  }
}

/** Below the title bar, whose tabs a toast would otherwise cover. */
const TOAST_OFFSET = 52;

/** A text that is already on the screen only counts up. */
const show = (type: 'success' | 'warning' | 'info' | 'error') => (text: string) =>
  void ElMessage({ type, message: text, grouping: true, offset: TOAST_OFFSET });

export const toast = {
  success: show('success'),
  warning: show('warning'),
  info: show('info'),
  error: show('error'),
  /** Shows a failed call's message. */
  failure: (error: unknown, fallback: string) => toast.error(cleanIpcError(error, fallback)),
};

export interface Question {
  title?: string;
  confirm?: string;
  cancel?: string;
  kind?: 'warning' | 'info' | 'error';
  /** For what cannot be undone or loses something: the confirm button is red, and Enter refuses. */
  danger?: boolean;
  /** Focuses no button: what is being typed as the question opens must not answer it. */
  unfocused?: boolean;
}

/** Asks the operator; false when the question was refused or closed. */
export async function confirmed(text: string, question: Question = {}): Promise<boolean> {
  try {
    await ElMessageBox.confirm(text, question.title ?? '提示', {
      type: question.kind ?? 'warning',
      confirmButtonText: question.confirm ?? '确定',
      cancelButtonText: question.cancel ?? '取消',
      autofocus: !question.unfocused,
      ...(question.danger && {
        confirmButtonClass: 'el-button--danger',
        cancelButtonClass: INITIAL_FOCUS,
      }),
    });
    return true;
  } catch {
    return false;
  }
}

export interface TextQuestion extends Omit<Question, 'danger' | 'unfocused'> {
  /** What the field holds at first. */
  initial?: string;
  placeholder?: string;
  /** Hides what is typed. */
  secret?: boolean;
  /** Returns the error message for a text, or nothing when it is valid. */
  problem?: (text: string) => string | undefined;
}

/** Asks for a text; null when the question was refused or closed. */
export async function promptText(text: string, question: TextQuestion = {}): Promise<string | null> {
  try {
    const { value } = await ElMessageBox.prompt(text, question.title ?? '提示', {
      ...(question.kind && { type: question.kind }),
      inputType: question.secret ? 'password' : 'text',
      inputValue: question.initial ?? '',
      inputPlaceholder: question.placeholder ?? '',
      closeOnClickModal: false,
      inputValidator: (given) => question.problem?.(given ?? '') ?? true,
      confirmButtonText: question.confirm ?? '确定',
      cancelButtonText: question.cancel ?? '取消',
    });
    return value ?? '';
  } catch {
    return null;
  }
}
