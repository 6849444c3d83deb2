/** The text as an absolute URL, or null when it is none. */
export function parseUrl(text: unknown): URL | null {
  try {
    return new URL(String(text));
  } catch {
    return null;
  }
}
