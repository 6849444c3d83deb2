import { joinCommand, splitCommand } from '@/features/containers/commandLine';
import { SENSITIVE_KEY_RE } from '@/features/containers/keyValue';

export const HIDDEN = '（疑似敏感，已隐藏）';

/** Up to the last "@": a password may hold one itself. */
const URL_PASSWORD = /(:\/\/[^\s:/]*:)\S+@/g;
/** The names before a value, as in --password=… and --env=DB_PASSWORD=… */
const ASSIGNED_NAMES = /^(?:[\w.-]+=)+/;

const isSensitiveOption = (word = '') => /^-[\w.-]+$/.test(word) && SENSITIVE_KEY_RE.test(word);

function hideInWord(word: string): string {
  const names = ASSIGNED_NAMES.exec(word)?.[0].split('=') ?? [];
  const sensitive = names.findIndex((name) => SENSITIVE_KEY_RE.test(name));
  if (sensitive >= 0) return [...names.slice(0, sensitive + 1), HIDDEN].join('=');
  // A quoted word can be a command line of its own, as after sh -c.
  return /\s/.test(word) ? hideOptionValues(word) : word;
}

function hideOptionValues(line: string): string {
  const words = splitCommand(line);
  const shown = words.map((word, index) => (isSensitiveOption(words[index - 1]) ? HIDDEN : hideInWord(word)));
  return shown.every((word, index) => word === words[index]) ? line : joinCommand(shown);
}

/** A command or a value without the values of its sensitive options and the passwords in its URLs. */
export const hideSecrets = (text: string) => hideOptionValues(text).replace(URL_PASSWORD, `$1${HIDDEN}@`);
