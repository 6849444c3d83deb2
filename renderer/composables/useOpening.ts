import { nextTick, type Ref } from 'vue';
import { cleanIpcError, toast } from '@/lib/feedback';
import { useFreshForm } from './useFreshForm';

/** The request of a dialog. Every opening starts afresh, and an outcome touches only the opening that sent it. */
export function useOpening(shown: Ref<boolean>) {
  let openings = 0;
  const opening = useFreshForm(shown, () => ({ number: ++openings, running: false, error: '' }));

  /** Closes the dialog after `submit`, unless that throws or returns false. */
  async function run(submit: () => unknown, options: { failed: string; toastError: boolean }) {
    const own = opening.value;
    // The button can still be pressed while the dialog fades.
    if (!shown.value || own.running) return;
    const focused = document.activeElement as HTMLElement | null;
    own.running = true;
    own.error = '';
    try {
      const outcome = await submit();
      if (outcome !== false && own === opening.value) shown.value = false;
    } catch (failure) {
      own.error = cleanIpcError(failure, options.failed);
      if (options.toastError) toast.error(own.error);
    } finally {
      own.running = false;
      await nextTick();
      // What was disabled for the request has lost the focus.
      if (shown.value && document.activeElement === document.body) focused?.focus();
    }
  }

  return { opening, run };
}
