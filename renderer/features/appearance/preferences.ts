import { defineStore } from 'pinia';
import { ref, watch } from 'vue';

const BACKGROUND_MODES = ['dynamic', 'static', 'custom'] as const;
export type BackgroundMode = (typeof BACKGROUND_MODES)[number];

const STORAGE_KEY = 'appearance';

function readStored(): { bgMode: BackgroundMode; overlayOpacity: number } {
  let stored: Record<string, unknown> = {};
  try {
    stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}') ?? {};
  } catch {
    // As at the first start.
  }
  const { bgMode, overlayOpacity } = stored;
  return {
    bgMode: BACKGROUND_MODES.find((mode) => mode === bgMode) ?? 'dynamic',
    overlayOpacity: typeof overlayOpacity === 'number' ? Math.min(100, Math.max(0, overlayOpacity)) : 50,
  };
}

/** How the operator wants the window to look. */
export const usePreferencesStore = defineStore('preferences', () => {
  const stored = readStored();
  const bgMode = ref(stored.bgMode);
  /** Strength of the veil over the custom image, in percent. */
  const overlayOpacity = ref(stored.overlayOpacity);
  /** The custom image while it is loaded, else empty. */
  const backgroundUrl = ref('');
  let newest = 0;

  watch([bgMode, overlayOpacity], () =>
    localStorage.setItem(
      STORAGE_KEY,
      JSON.stringify({ bgMode: bgMode.value, overlayOpacity: overlayOpacity.value }),
    ),
  );

  function show(url: string) {
    URL.revokeObjectURL(backgroundUrl.value);
    backgroundUrl.value = url;
  }

  /** Whether it succeeded shows in `backgroundUrl`. */
  async function loadBackground(): Promise<void> {
    const own = ++newest;
    const image = await api.backgroundRead().catch(() => null);
    // A later load or the end of the custom mode overtook this one.
    if (own !== newest) return;
    show(image ? URL.createObjectURL(new Blob([new Uint8Array(image)], { type: 'image/jpeg' })) : '');
  }

  function revokeBackground(): void {
    newest++;
    show('');
  }

  return { bgMode, overlayOpacity, backgroundUrl, loadBackground, revokeBackground };
});
