/** The value of one of the theme's variables, for a canvas, which knows no CSS. */
export const cssVariable = (name: string) =>
  getComputedStyle(document.documentElement).getPropertyValue(name).trim();
