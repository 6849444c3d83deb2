/** The value of a JSON text; undefined for a text that is none. */
export function safeParse(text: string | null | undefined): unknown {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
}
