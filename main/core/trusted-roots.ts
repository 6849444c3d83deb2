import * as tls from 'node:tls';

let roots: string[] | undefined;

/** The authorities that the operating system trusts, beside the runtime's own. Node 20 knows only the latter. */
export function trustedRoots(): string[] | undefined {
  const { getCACertificates } = tls as { getCACertificates?: (which: 'default' | 'system') => string[] };
  return (roots ??= getCACertificates && [...getCACertificates('default'), ...getCACertificates('system')]);
}
