import { existsSync, readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

export interface LicensePackage {
  name: string;
  version: string;
  /** SPDX expression. */
  license: string;
  /** Web address, or empty. */
  repository: string;
}

interface Manifest {
  name: string;
  version: string;
  license?: string | { type: string };
  licenses?: { type: string }[];
  repository?: string | { url?: string };
}

const MODULE = 'virtual:license-packages';
const PLACEHOLDER = '__LICENSE_PACKAGES__';

const readJson = (path: string) => JSON.parse(readFileSync(path, 'utf8'));

function licenseOf({ license, licenses = [] }: Manifest): string {
  if (license) return typeof license === 'object' ? license.type : license;
  const types = licenses.map(({ type }) => type).join(' OR ');
  return licenses.length > 1 ? `(${types})` : types;
}

/** Packages name their repository in many ways; what comes out can be opened in a browser. */
export function repositoryAddress(repository: Manifest['repository']): string {
  const text = (typeof repository === 'object' ? repository.url : repository) ?? '';
  const short = /^(?:github:)?([\w.-]+\/[\w.-]+)$/.exec(text)?.[1];
  if (short) return `https://github.com/${short}`;
  const [, host, path] = /(?:@|\/\/)([\w.-]+\.[a-z]+)[/:](.+?)(?:\.git)?$/.exec(text) ?? [];
  return host ? `https://${host}/${path}` : '';
}

function describePackages(folders: Iterable<string>): LicensePackage[] {
  const found = new Map<string, LicensePackage>();
  for (const folder of folders) {
    const manifest: Manifest = readJson(`${folder}/package.json`);
    const { name, version, repository } = manifest;
    found.set(`${name}\n${version}`, {
      name,
      version,
      license: licenseOf(manifest),
      repository: repositoryAddress(repository),
    });
  }
  return [...found.keys()].sort().map((key) => found.get(key)!);
}

/** What the main process loads at run time, and the shell around it all. */
function shippedFolders(): string[] {
  const installed = Object.entries<{ dev?: boolean }>(readJson('package-lock.json').packages);
  return installed
    .filter(([folder, { dev }]) => folder === 'node_modules/electron' || (folder && !dev))
    .map(([folder]) => folder)
    .filter((folder) => existsSync(folder));
}

/** The folder of the package that a module of the pages comes from. */
const folderOf = (module: string) => /^.*\/node_modules\/(?:@[^/]+\/)?[^/]+(?=\/)/.exec(module)?.[0];

/** Gives pages the list of the open-source packages that the build contains. */
export function licensePackages(): Plugin {
  return {
    name: 'license-packages',
    resolveId: (id) => (id === MODULE ? MODULE : undefined),
    load(id) {
      if (id !== MODULE) return;
      // Only a finished build knows its modules; a development server lists what the main process loads.
      const list = this.meta.watchMode ? JSON.stringify(describePackages(shippedFolders())) : PLACEHOLDER;
      return `export const licensePackages = ${list};`;
    },
    renderChunk(code) {
      if (!code.includes(PLACEHOLDER)) return;
      const folders = [...this.getModuleIds()].map(folderOf).filter((folder) => folder !== undefined);
      const packages = describePackages(new Set([...shippedFolders(), ...folders]));
      return code.replace(PLACEHOLDER, () => JSON.stringify(packages));
    },
  };
}
