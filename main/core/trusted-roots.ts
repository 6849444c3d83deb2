import { existsSync, readFileSync } from 'node:fs';
import tls from 'node:tls';

/** Node has these from 22.19 on. Electron's Node has them; the Node that runs the Chromium layer may be older. */
interface RootStore {
  getCACertificates(which: 'default' | 'system'): string[];
  setDefaultCACertificates(certificates: string[]): void;
}

/** Debian and its kin, Red Hat and its kin, SUSE, Alpine and macOS. */
const SYSTEM_BUNDLES = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
  '/etc/ssl/cert.pem',
];

function certificatesIn(path: string | undefined): string[] {
  if (!path || !existsSync(path)) return [];
  return readFileSync(path, 'utf8').match(/-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----/g) ?? [];
}

/** Only those that Node lacks, because they are parsed again for each connection. */
function rootsMissingFromNode(): string[] {
  const compact = (pem: string) => pem.replace(/\s/g, '');
  const builtIn = new Set(tls.rootCertificates.map(compact));
  const roots = new Set([
    ...certificatesIn(process.env.SSL_CERT_FILE || SYSTEM_BUNDLES.find(existsSync)),
    // Node 20 forgets these for a context that is given further roots.
    ...certificatesIn(process.env.NODE_EXTRA_CA_CERTS),
  ]);
  return [...roots].filter((root) => !builtIn.has(compact(root)));
}

/** Options on the default agent would not do: they miss clients with an agent of their own and override a request's `ca`. */
function addToEveryDefaultContext(roots: string[]): void {
  if (!roots.length) return;
  const { createSecureContext } = tls;
  const bundle = roots.join('\n');
  tls.createSecureContext = (options) => {
    const secure = createSecureContext(options);
    if (!options?.ca) secure.context.addCACert(bundle);
    return secure;
  };
}

/**
 * From now on every TLS client of this process, a library's too, trusts the operating system's authorities beside
 * Node's own. A connection that names its own `ca`, as those to nodes and the L2 master do, trusts that alone.
 */
export function trustSystemRoots(): void {
  const { getCACertificates, setDefaultCACertificates } = tls as Partial<RootStore>;
  if (getCACertificates && setDefaultCACertificates)
    setDefaultCACertificates([...getCACertificates('default'), ...getCACertificates('system')]);
  else addToEveryDefaultContext(rootsMissingFromNode());
}
