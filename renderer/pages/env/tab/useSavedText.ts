import { useAction } from '@/composables/useAction';
import { toast } from '@/lib/feedback';
import { useSavedValue } from './useSavedValue';

export interface SavedTextOptions<Result> {
  send: (trimmed: string) => Promise<Result>;
  emptyWarning: string;
  success: string | ((result: Result) => string);
  /** Finds the text in a reply that tells what the server has made of it. */
  storedOf?: (result: Result) => string | undefined;
  onSaved?: () => void;
}

/** A setting of one text with its own "保存": it is sent trimmed, and never empty. */
export function useSavedText<Source, Result>(
  sourceOf: () => Source,
  textOf: (source: Source) => string | undefined,
  { send, emptyWarning, success, storedOf, onSaved }: SavedTextOptions<Result>,
) {
  const { edited, dirty, save } = useSavedValue(sourceOf, (source) => textOf(source) ?? '');
  const saving = useAction(() => save((text) => send(text.trim()), storedOf), {
    failed: '保存失败',
    success,
    reload: onSaved,
  });
  const submit = () => (edited.value.trim() ? saving.run() : toast.warning(emptyWarning));
  return { text: edited, dirty, saving, submit };
}
