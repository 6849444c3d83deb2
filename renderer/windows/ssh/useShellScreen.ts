import { nextTick, onScopeDispose, type Ref } from 'vue';
import { DEFAULT_TERM_SIZE, TERM_DIMENSION_MAX } from '@bridge/ssh-term';
import type { Emulator } from '@/features/terminal/emulator';
import { outputDecoder, splitInput } from './shellText';

const loadEmulator = () => import('@/features/terminal/emulator');

/** The emulator of a tab. Each session gets a new one, which stays on show after the session has ended. */
export function useShellScreen(
  place: Readonly<Ref<HTMLElement | null>>,
  getConnId: () => string | undefined,
) {
  let emulator: Promise<Emulator | undefined> = Promise.resolve(undefined);
  let decode = outputDecoder();

  async function draw(connId: string): Promise<Emulator | undefined> {
    const previous = emulator;
    const { openEmulator } = await loadEmulator();
    (await previous)?.dispose();
    if (!place.value) return;
    return openEmulator(place.value, {
      ...DEFAULT_TERM_SIZE,
      convertEol: false,
      maxSize: TERM_DIMENSION_MAX,
      onInput(text) {
        if (connId === getConnId()) for (const piece of splitInput(text)) api.sshTermData(connId, piece);
      },
      onResize({ cols, rows }) {
        if (connId === getConnId()) api.sshTermResize(connId, cols, rows);
      },
    });
  }

  const whenDrawn = (action: 'clear' | 'focus' | 'blur' | 'dispose') =>
    void emulator.then((drawn) => nextTick(() => drawn?.[action]()));
  onScopeDispose(() => whenDrawn('dispose'));

  return {
    preload: () => void loadEmulator(),
    initTerminal(connId: string): void {
      decode = outputDecoder();
      emulator = draw(connId);
    },
    /** Waits for an emulator that is still loading, and is done when that has taken the output in. */
    write(base64: string): Promise<void> {
      const text = decode(base64);
      return emulator.then((drawn) => drawn?.write(text));
    },
    clear(): void {
      whenDrawn('clear');
      whenDrawn('focus');
    },
    focus: () => whenDrawn('focus'),
    blur: () => whenDrawn('blur'),
  };
}
