/*
 * Answers the paths that runtime environments share: status, the switch to the managed start
 * command, restart, configuration and variables, and on request a start script and a choice of
 * package mirror. The mode is not stored; it is worked out from the container's start command, so
 * init changes it by running the container again with another command. Settings are files under
 * `kvr/`, read and written through the environment. A kind hands in its parts, which run on each
 * matching request, and adds its own paths with the function that comes back.
 */
import { environmentRoutes, type EnvironmentRoute, type PeerEnvironment } from './environment';
import { Refusal, type Peer } from './routes';

export const KEEP_ALIVE_COMMAND = ['tail', '-f', '/dev/null'];
export const MANAGED_COMMAND = ['sh', '/kvr/entrypoint.sh'];

const VARIABLES = 'kvr/kvr-env';
const START_SCRIPT = 'kvr/start.sh';

/**
 * The commands are joined because two arrays are equal only by identity. `tail -f /dev/null` gives
 * `pending`, `sh /kvr/entrypoint.sh` gives `managed`, and another command gives `custom`.
 */
function modeOf({ container }: PeerEnvironment): string {
  const command = container.settings.cmd.join(' ');
  if (command === MANAGED_COMMAND.join(' ')) return 'managed';
  return command === KEEP_ALIVE_COMMAND.join(' ') ? 'pending' : 'custom';
}

export interface RuntimeParts {
  /** What the kind adds to the status and to the configuration. */
  status?: (environment: PeerEnvironment) => object;
  config?: (environment: PeerEnvironment) => object;
  /** Runs when the container is restarted. */
  onStart?: (environment: PeerEnvironment) => void;
}

/** The paths that all kinds with modes have. Returns the way to add the kind's own. */
export function runtimeRoutes(peer: Peer, kind: string, parts: RuntimeParts = {}): EnvironmentRoute {
  const route = environmentRoutes(peer, kind);

  route('GET status', (environment) => ({
    containerExists: true,
    running: environment.container.running,
    mode: modeOf(environment),
    image: environment.container.settings.image,
    message: '',
    ...parts.status?.(environment),
  }));

  route('POST init', (environment) => {
    // Refused before a task starts, so the caller gets a 400 and no task to follow.
    if (modeOf(environment) === 'managed') throw new Refusal('容器已是托管模式', 400);
    return environment.task(`${kind}-init`, () => {
      environment.write('kvr/entrypoint.sh', '. /kvr/kvr-env\n. /kvr/start.sh\n');
      peer.containers.run({ ...environment.container.settings, cmd: MANAGED_COMMAND });
    });
  });

  route('POST restart', (environment) => {
    peer.containers.setRunning(environment.container, true);
    parts.onStart?.(environment);
  });

  route('GET config', (environment) => ({
    envVars: environment.readJson(VARIABLES, null),
    containerEnv: environment.container.settings.env,
    ...parts.config?.(environment),
  }));

  route('PUT env', (environment, { env }: { env: { key: string }[] }) => {
    // One bad name refuses the whole list before anything is written: `_A1` passes, `1A` and `A-B`
    // do not.
    const invalid = env.find(({ key }) => !/^[A-Za-z_]\w*$/.test(key));
    if (invalid) throw new Refusal(`变量名不合法: ${invalid.key}`, 400);
    environment.writeJson(VARIABLES, env);
  });

  return route;
}

/** The same for the kinds whose start command the operator sets. */
export function scriptedRuntimeRoutes(peer: Peer, kind: string, parts: RuntimeParts = {}): EnvironmentRoute {
  const route = runtimeRoutes(peer, kind, {
    ...parts,
    // This key replaces the `config` spread in from `parts`, so it has to call that one itself or
    // the kind's fields would be lost.
    config: (environment) => ({
      startCmd: environment.read(START_SCRIPT) ?? `${KEEP_ALIVE_COMMAND.join(' ')}\n`,
      ...parts.config?.(environment),
    }),
  });
  route('PUT start-cmd', (environment, { cmd }) => {
    if (!cmd) throw new Refusal('启动命令不能为空', 400);
    environment.write(START_SCRIPT, `${cmd}\n`);
    return { cmd: `${cmd}\n` };
  });
  return route;
}

export function mirrorRoutes(
  route: EnvironmentRoute,
  subpath: string,
  bodyKey: string,
  listKey: string,
): void {
  const file = `kvr/${subpath}`;
  const presets = [
    { id: 'official', name: '官方源', url: `https://official.example.com/${bodyKey}` },
    { id: 'mirror', name: '国内镜像', url: `https://mirror.example.com/${bodyKey}` },
  ];
  // Until an address has been put, the first preset counts as the current one.
  route(`GET ${subpath}`, ({ read }) => ({ current: read(file) ?? presets[0]!.url, [listKey]: presets }));
  route(`PUT ${subpath}`, ({ write }, body) => {
    if (!/^https?:\/\/\S+$/.test(body[bodyKey])) throw new Refusal('镜像源地址不合法', 400);
    write(file, body[bodyKey]);
  });
}
