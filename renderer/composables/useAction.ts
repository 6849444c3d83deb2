import { tryOnScopeDispose } from '@vueuse/core';
import { computed, reactive, shallowReactive } from 'vue';
import { confirmed, toast, type Question } from '@/lib/feedback';

type ActionQuestion = (Question & { text: string }) | undefined;

/** A button that turns busy loses the focus, so a quick read for a question does not make it so. */
const BUSY_AFTER = 300;

export interface ActionOptions<Args extends unknown[], Result> {
  /** The error message when the failure has none. */
  failed: string;
  /** The question to ask first, if there is any. It may need a read. */
  confirm?: (...args: Args) => ActionQuestion | Promise<ActionQuestion>;
  /** The toast after a success. */
  success?: string | ((result: Result, ...args: Args) => string);
  /** Runs after a success; the action stays busy until it ends. */
  reload?: () => unknown;
  /** Runs with different keys may overlap: one for each row. The key must name the row's owner too. */
  key?: (...args: Args) => unknown;
}

export interface Action<Args extends unknown[]> {
  /** Whether any run is under way: bind it to the button's `loading`. */
  readonly running: boolean;
  /** The same for the row that these arguments name. */
  isRunning: (...args: Args) => boolean;
  run: (...args: Args) => Promise<void>;
}

/**
 * What a button starts: one run at a time, and a failure becomes a toast. A text alone is `failed`.
 * Pass the owner (node, credential) as an argument of `run`: that fixes it at the press, before any question.
 */
export function useAction<Args extends unknown[], Result>(
  work: (...args: Args) => Promise<Result>,
  options: NoInfer<string | ActionOptions<Args, Result>>,
): Action<Args> {
  const { failed, confirm, success, reload, key } =
    typeof options === 'string' ? { failed: options } : options;
  const runs = shallowReactive(new Map<unknown, 'asking' | 'working'>());
  let isLeft = false;
  tryOnScopeDispose(() => (isLeft = true));

  async function run(...args: Args): Promise<void> {
    const own = key?.(...args);
    if (runs.has(own)) return;
    runs.set(own, 'asking');
    try {
      let question = confirm?.(...args);
      if (question instanceof Promise) {
        const showBusy = setTimeout(() => runs.set(own, 'working'), BUSY_AFTER);
        question = await question.finally(() => clearTimeout(showBusy));
        if (isLeft) return toast.warning('确认前已离开，操作没有执行');
        runs.set(own, 'asking');
        // The operator may have gone on typing meanwhile.
        const unfocused = !!document.activeElement?.matches('input, textarea');
        question &&= { ...question, unfocused };
      }
      if (question && !(await confirmed(question.text, question))) return;
      runs.set(own, 'working');
      const result = await work(...args);
      if (success) toast.success(typeof success === 'string' ? success : success(result, ...args));
      await reload?.();
    } catch (error) {
      toast.failure(error, failed);
    } finally {
      runs.delete(own);
    }
  }

  return reactive({
    running: computed(() => [...runs.values()].includes('working')),
    isRunning: (...args: Args) => runs.get(key?.(...args)) === 'working',
    run,
  });
}
