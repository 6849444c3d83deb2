import { ElMessage, ElMessageBox } from 'element-plus';

const BRIDGE_PREFIX = /^Error invoking remote method '[^']*':\s*(?:Error:\s*)?/;

/** What to show for a failed call: its own words without the bridge's prefix. */
export function cleanIpcError(error: unknown, fallback: string): string {
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : '';
  return text.replace(BRIDGE_PREFIX, '').trim() || fallback;
}

/** The same words said again while they still stand only count up. */
const say = (type: 'success' | 'warning' | 'info' | 'error') => (text: string) =>
  void ElMessage({ type, message: text, grouping: true });

export const toast = {
  success: say('success'),
  warning: say('warning'),
  info: say('info'),
  error: say('error'),
  /** A failed call, in its own words. */
  failure: (error: unknown, fallback: string) => toast.error(cleanIpcError(error, fallback)),
};

export interface Question {
  title?: string;
  confirm?: string;
  cancel?: string;
  /** Colours the answer red: for what cannot be undone. */
  danger?: boolean;
}

/** Asks the operator; false when the question was refused or closed. */
export async function confirmed(text: string, question: Question = {}): Promise<boolean> {
  try {
    await ElMessageBox.confirm(text, question.title ?? '提示', {
      type: 'warning',
      confirmButtonText: question.confirm ?? '确定',
      cancelButtonText: question.cancel ?? '取消',
      ...(question.danger && { confirmButtonClass: 'el-button--danger' }),
    });
    return true;
  } catch {
    return false;
  }
}

export interface TextQuestion extends Question {
  placeholder?: string;
  /** Hides what is typed. */
  secret?: boolean;
  /** Says what is wrong with a text; nothing when it may be given. */
  problem?: (text: string) => string | undefined;
}

/** Asks for a text; null when the question was refused or closed. */
export async function asked(text: string, question: TextQuestion = {}): Promise<string | null> {
  try {
    const { value } = await ElMessageBox.prompt(text, question.title ?? '提示', {
      inputType: question.secret ? 'password' : 'text',
      inputPlaceholder: question.placeholder ?? '',
      inputValidator: (given) => question.problem?.(given ?? '') ?? true,
      confirmButtonText: question.confirm ?? '确定',
      cancelButtonText: question.cancel ?? '取消',
    });
    return value ?? '';
  } catch {
    return null;
  }
}
