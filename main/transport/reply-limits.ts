const MEGABYTE = 2 ** 20;

export interface ReplyLimit {
  bytes: number;
  /** Members and elements of a JSON reply. Each costs the window that lists them far more than its bytes. */
  values: number;
}

const LIST: ReplyLimit = { bytes: 16 * MEGABYTE, values: 300_000 };
/** By path; every other reply is a list. Honest replies stay far below. */
const LIMITS: [path: RegExp, limit: ReplyLimit][] = [
  // Pages request these by themselves.
  [/^\/(system|version)(\?|$)/, { bytes: MEGABYTE, values: 50_000 }],
  // Logs, files and pictures to look at, and what a Java program tells of itself.
  [/\/(logs?|text|image|jstack|jmap)(\/|\?|$)/, { bytes: 128 * MEGABYTE, values: 1_000_000 }],
  [/^\/file-list(\?|$)/, { bytes: 64 * MEGABYTE, values: 1_000_000 }],
];

export const replyLimitOf = (path: string) => LIMITS.find(([known]) => known.test(path))?.[1] ?? LIST;

const [QUOTE, BACKSLASH, COMMA, BRACKET, BRACE] = Buffer.from('"\\,[{') as unknown as number[];

/** Whether a JSON text holds more than so many values, without making them. */
export function hasMoreValues(json: Uint8Array, most: number): boolean {
  // Each takes two bytes at least.
  if (json.length <= 2 * most) return false;
  let values = 0;
  for (let at = 0; at < json.length; at++) {
    const byte = json[at];
    if (byte === QUOTE) {
      while (++at < json.length && json[at] !== QUOTE) if (json[at] === BACKSLASH) at++;
    } else if ((byte === COMMA || byte === BRACKET || byte === BRACE) && ++values > most) return true;
  }
  return false;
}
