import { onScopeDispose, ref } from 'vue';

/** Whether a media query holds, for what style rules alone cannot do, such as leaving out a table's column. */
export function useMedia(query: string) {
  const media = matchMedia(query);
  const holds = ref(media.matches);
  const follow = () => (holds.value = media.matches);
  media.addEventListener('change', follow);
  onScopeDispose(() => media.removeEventListener('change', follow));
  return holds;
}

/** The small window of 800 by 700 pixels, where columns give way in the order of their worth. */
export const useNarrowWindow = () => useMedia('(width < 1000px)');
