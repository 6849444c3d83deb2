import { reactive, ref } from 'vue';
import { toast } from '@/lib/feedback';

/** What a button starts: one run at a time, and a failure is shown. Bind `running` to the button's `loading`. */
export function useAction<Args extends unknown[]>(work: (...args: Args) => Promise<unknown>, failed: string) {
  const running = ref(false);

  async function run(...args: Args): Promise<void> {
    if (running.value) return;
    running.value = true;
    try {
      await work(...args);
    } catch (error) {
      toast.failure(error, failed);
    } finally {
      running.value = false;
    }
  }

  return reactive({ running, run });
}
