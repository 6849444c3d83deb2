// A quote that is never closed takes the rest of the line.
const QUOTED = /'([^']*)'?|"((?:\\[^]|[^"])*)"?/g;
const WORD = new RegExp(`(?:${QUOTED.source}|\\S)+`, 'g');

const unquote = (word: string) =>
  word.replace(
    QUOTED,
    (_quoted, single?: string, double?: string) => single ?? double!.replace(/\\(["\\$`])/g, '$1'),
  );

/**
 * The words of a command line. Quotes work as in sh, but nothing is expanded, and a backslash outside them is an
 * ordinary character, so that Windows paths survive.
 */
export const splitCommand = (line: string): string[] => (line.trim().match(WORD) ?? []).map(unquote);

function quote(word: string): string {
  if (word && !/[\s'"]/.test(word)) return word;
  if (/["\\]/.test(word) && !word.includes("'")) return `'${word}'`;
  return `"${word.replace(/["\\]/g, '\\$&')}"`;
}

/** The line that `splitCommand` turns back into exactly these words. Some agents send a line already. */
export function joinCommand(command: readonly string[] | string | null | undefined): string {
  if (typeof command === 'string') return command;
  return Array.isArray(command) ? command.map(quote).join(' ') : '';
}
