import { settings } from '@/lib/links';

/** What a server presents to the console, and the authority that both trust; PEM texts. */
export interface ServerCertificate {
  cert: string;
  key: string;
  caCert: string;
}

/** RFC 4648, in one line. */
export const encodeBase64 = (text: string) => btoa(String.fromCharCode(...new TextEncoder().encode(text)));

/** Stays one word of a shell, whatever the operator typed. A home folder is still found. */
export function shellWord(text: string): string {
  const [, home = '', rest = ''] = /^(~(?:\/|$))?(.*)$/s.exec(text)!;
  return home + (/^[\w./-]*$/.test(rest) ? rest : `'${rest.replaceAll("'", `'\\''`)}'`);
}

export const certificateVariables = ({ cert, key, caCert }: ServerCertificate) => ({
  CERT_PEM_B64: `'${encodeBase64(cert)}'`,
  CERT_KEY_B64: `'${encodeBase64(key)}'`,
  CA_PEM_B64: `'${encodeBase64(caCert)}'`,
});

/**
 * The line that runs a script of the installation's script host as root. Nothing but https is followed, and a failed
 * download ends as a failure instead of running an empty script. Empty while no script host is set.
 */
export function scriptCommand(
  path: string,
  variables: Record<string, string | number | undefined> = {},
): string {
  if (!settings.installScriptOrigin) return '';
  const words = Object.entries(variables)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}=${value}`);
  const script = new URL(path, settings.installScriptOrigin);
  return [...words, `bash <(curl -sSL -f --proto '=https' ${script} || echo exit 1)`].join(' ');
}

/** The lines that remove a program: as the operator runs it, and over SSH, where nobody can answer a question. */
export const removalCommands = (path: string, isSilent: boolean) => ({
  command: scriptCommand(path, { SILENT: isSilent ? 'y' : undefined }),
  sshCommand: scriptCommand(path, { SILENT: 'y' }),
});
