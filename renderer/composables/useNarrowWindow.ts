import { useMediaQuery } from '@vueuse/core';

/** The small window of 800 by 700 pixels, where a table leaves out its lesser columns. */
export const useNarrowWindow = () => useMediaQuery('(width < 1000px)');
