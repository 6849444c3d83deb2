/*
 * Plays the runtimes whose projects have a manifest: Node.js and Bun share one implementation,
 * while Python and Go have their own. Each builds on the scripted runtime paths and adds a package
 * mirror. Package commands fetch nothing; they start a task that edits the manifest or the list of
 * installed packages, and the GET paths read the same files back. Most of these commands need a
 * running container, which is checked before the task starts, whereas errors thrown in the task's
 * work come up later, inside the task.
 */
import type { PeerEnvironment } from './environment';
import { Refusal, type Family } from './routes';
import { mirrorRoutes, scriptedRuntimeRoutes } from './runtime-common';

type Versions = Record<string, string>;

interface PackageJson {
  scripts?: Versions;
  dependencies?: Versions;
  devDependencies?: Versions;
}

const PACKAGE_JSON = 'app/package.json';
const REQUIREMENTS = 'app/requirements.txt';
const SITE_PACKAGES = 'kvr/site-packages.json';

/**
 * A map that the manifest lacks becomes an empty list. `{ a: '^1.0.0' }` with `{ dev: true }`
 * gives one entry with name `a`, version `^1.0.0` and `dev` true.
 */
const listOf = (versions: Versions = {}, more: object = {}) =>
  Object.entries(versions).map(([name, version]) => ({ name, version, ...more }));

/** Starts a task that runs inside the container. */
function runInside(environment: PeerEnvironment, type: string, done: () => void) {
  environment.requireRunning();
  return environment.task(type, done);
}

/**
 * The first call fixes the kind and its paths, the second runs for each peer. The two kinds differ
 * in nothing else.
 */
const packageJsonRoutes =
  (kind: string, paths: Record<'registry' | 'list' | 'init' | 'install' | 'uninstall', string>): Family =>
  (peer) => {
    const manifestOf = ({ readJson }: PeerEnvironment) => readJson<PackageJson>(PACKAGE_JSON, {});
    const route = scriptedRuntimeRoutes(peer, kind, {
      config: (environment) => ({ scripts: manifestOf(environment).scripts }),
    });
    mirrorRoutes(route, paths.registry, 'registry', 'registries');

    // Reads, edits and writes the manifest within the task's work, so it starts from what the file
    // holds by then. If `edit` throws, the file stays as it was.
    const change = (environment: PeerEnvironment, verb: string, edit: (manifest: PackageJson) => void) =>
      runInside(environment, `${kind}-${verb}`, () => {
        const manifest = manifestOf(environment);
        edit(manifest);
        environment.writeJson(PACKAGE_JSON, manifest);
      });

    route(`GET ${paths.list}`, (environment) => {
      const { dependencies, devDependencies } = manifestOf(environment);
      return {
        hasPackageJson: environment.has(PACKAGE_JSON),
        packages: [...listOf(dependencies, { dev: false }), ...listOf(devDependencies, { dev: true })],
      };
    });
    route(`POST ${paths.init}`, (environment) =>
      change(environment, 'init-project', (manifest) => (manifest.scripts ??= { start: 'node index.js' })),
    );
    route(`POST ${paths.install}`, (environment, { packages, dev }) =>
      change(environment, 'install', (manifest) => {
        // An empty list asks for what the manifest names, so it needs that file, though it changes
        // no version.
        if (!packages.length && !environment.has(PACKAGE_JSON)) throw new Error('package.json 不存在');
        const versions = (manifest[dev ? 'devDependencies' : 'dependencies'] ??= {});
        for (const wanted of packages as string[]) {
          const [name, version = '1.0.0'] = wanted.split(/(?!^)@/);
          versions[name!] = `^${version}`;
        }
      }),
    );
    route(`POST ${paths.uninstall}`, (environment, { packages: [name] }) =>
      change(environment, 'uninstall', (manifest) => {
        // The request does not say which group holds the package, so both are tried; a missing
        // group or name is no error.
        delete manifest.dependencies?.[name];
        delete manifest.devDependencies?.[name];
      }),
    );
  };

export const nodejsRoutes = packageJsonRoutes('nodejs', {
  registry: 'npm-registry',
  list: 'npm/packages',
  init: 'npm/init',
  install: 'npm/install',
  uninstall: 'npm/uninstall',
});

export const bunRoutes = packageJsonRoutes('bun', {
  registry: 'registry',
  list: 'packages',
  init: 'init-project',
  install: 'install',
  uninstall: 'uninstall',
});

export const pythonRoutes: Family = (peer) => {
  const route = scriptedRuntimeRoutes(peer, 'python', {
    status: ({ container }) => ({ pythonVersion: container.running ? '3.13.1' : '' }),
  });
  mirrorRoutes(route, 'pip-index', 'index', 'indexes');

  const installedIn = ({ readJson }: PeerEnvironment) => readJson<Versions>(SITE_PACKAGES, {});
  // `.+` matches lines with content, so blank lines drop out, and a missing or empty file gives an
  // empty list.
  const requirementsOf = ({ read }: PeerEnvironment) => read(REQUIREMENTS)?.match(/.+/g) ?? [];
  const writeRequirements = ({ write }: PeerEnvironment, lines: string[]) =>
    write(REQUIREMENTS, lines.map((line) => `${line}\n`).join(''));

  route('GET pip/packages', (environment) => ({
    hasRequirements: environment.has(REQUIREMENTS),
    requirements: requirementsOf(environment),
    packages: listOf(installedIn(environment)),
  }));
  // Creates an empty file where there is none and otherwise writes the same requirements back.
  route('POST pip/init', (environment) => writeRequirements(environment, requirementsOf(environment)));
  route('POST pip/freeze', (environment) =>
    runInside(environment, 'pip-freeze', () =>
      writeRequirements(
        environment,
        Object.entries(installedIn(environment)).map((entry) => entry.join('==')),
      ),
    ),
  );
  route('POST pip/install', (environment, { packages }: { packages: string[] }) =>
    runInside(environment, 'pip-install', () => {
      const listed = requirementsOf(environment);
      const installed = installedIn(environment);
      // Without names it installs what the requirements list. `flask==3.0.0` is installed as
      // 3.0.0, a bare `flask` as 1.0.0.
      for (const wanted of packages.length ? packages : listed) {
        const [name, version = '1.0.0'] = wanted.split('==');
        installed[name!] = version;
      }
      environment.writeJson(SITE_PACKAGES, installed);
      // The lines are kept as they were asked for, and an identical line appears once.
      writeRequirements(environment, [...new Set([...listed, ...packages])]);
    }),
  );
  route('POST pip/uninstall', (environment, { packages: [name] }) =>
    runInside(environment, 'pip-uninstall', () =>
      environment.writeJson(SITE_PACKAGES, { ...installedIn(environment), [name]: undefined }),
    ),
  );
};

export const goRoutes: Family = (peer) => {
  const route = scriptedRuntimeRoutes(peer, 'go', {
    config: ({ read, has }) => ({
      buildCmd: read('kvr/build.sh') ?? 'cd /app\ngo build -o /app/bin/app .\n',
      hasGoMod: has('app/go.mod'),
      binaryExists: has('app/bin/app'),
    }),
  });
  mirrorRoutes(route, 'goproxy', 'proxy', 'proxies');

  // A missing `go.mod` is refused before any task starts. The output is an empty file, which is
  // enough for `binaryExists` to turn true after a build.
  function runInModule(environment: PeerEnvironment, type: string, output: string) {
    if (!environment.has('app/go.mod')) throw new Refusal('go.mod 不存在', 400);
    return runInside(environment, type, () => environment.write(output, ''));
  }

  route('PUT build-cmd', ({ write }, { cmd }) => write('kvr/build.sh', `${cmd}\n`));
  route('POST mod/init', (environment, { module }) =>
    runInside(environment, 'go-mod-init', () => {
      // `example/app` passes, a path with a space does not; `go.mod` is then not written.
      if (!/^[\w./~-]+$/.test(module)) throw new Error(`malformed module path "${module}"`);
      environment.write('app/go.mod', `module ${module}\n`);
    }),
  );
  route('POST mod/tidy', (environment) => runInModule(environment, 'go-mod-tidy', 'app/go.sum'));
  route('POST build', (environment) => runInModule(environment, 'go-build', 'app/bin/app'));
};
