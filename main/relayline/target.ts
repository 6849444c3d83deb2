/** Servers differ in what they take for the end of a segment, and a target must stay inside under each reading. */
const SEPARATORS = [/\/|%2f/i, /\//, /[/\\]/];

function climbsAboveRoot(segments: string[]): boolean {
  let depth = 0;
  for (const segment of segments) {
    if (segment === '..') depth--;
    else if (segment !== '' && segment !== '.') depth++;
    if (depth < 0) return true;
  }
  return false;
}

/**
 * Whether a request target stays below the prefix that is put before it. One that does not would reach the agent's own
 * paths under the console's certificate.
 */
export function staysInForward(target: string): boolean {
  const path = target.split('?', 1)[0]!.replace(/%2e/gi, '.');
  return path.startsWith('/') && !SEPARATORS.some((separator) => climbsAboveRoot(path.split(separator)));
}
