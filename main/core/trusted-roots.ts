import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { Agent, type AgentOptions } from 'node:https';
import type { Duplex } from 'node:stream';
import tls from 'node:tls';
import { Worker } from 'node:worker_threads';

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

/** The system may take minutes to list them, and would hold up every window from this thread. */
async function readSystemRoots(): Promise<string[]> {
  const source = `require('node:worker_threads').parentPort.postMessage(require('node:tls').getCACertificates('system'))`;
  const [roots] = await once(new Worker(source, { eval: true }), 'message');
  return roots as string[];
}

/** What Node calls on an agent, and its typings leave out. It may return nothing and call `connected` later. */
interface AgentHooks {
  createConnection(
    options: AgentOptions,
    connected: (error: null, socket: Duplex) => void,
  ): Duplex | undefined;
}

/** Connections that would be judged by the roots wait until these are known. Returns what lets them go. */
function holdConnections(): () => void {
  const agents = Agent.prototype as unknown as AgentHooks;
  const { createConnection } = agents;
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  agents.createConnection = function (options, connected) {
    if (options.ca) return createConnection.call(this, options, connected);
    void released.then(() => connected(null, createConnection.call(this, options, connected)!));
    return undefined;
  };
  return () => {
    agents.createConnection = createConnection;
    release();
  };
}

/**
 * Once this has resolved, every TLS client of this process, a library's too, trusts the operating system's authorities
 * beside Node's own; requests that come earlier wait. A connection that names its own `ca`, as those to nodes and the L2
 * master do, trusts that alone.
 */
export async function trustSystemRoots(): Promise<void> {
  const { getCACertificates, setDefaultCACertificates } = tls as Partial<RootStore>;
  if (!getCACertificates || !setDefaultCACertificates)
    return addToEveryDefaultContext(rootsMissingFromNode());
  const letGo = holdConnections();
  try {
    setDefaultCACertificates([...getCACertificates('default'), ...(await readSystemRoots())]);
  } finally {
    letGo();
  }
}
