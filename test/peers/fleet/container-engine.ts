import { Refusal } from './routes';

/** What a container is created from, and what inspecting it returns. */
export interface ContainerSettings {
  name: string;
  image: string;
  env: string[];
  cmd: string[];
  runAsRoot: boolean;
  ports: Record<string, { hostIp: string; hostPort: string }[]>;
  volumes: string[];
  network: string;
  networkMode: string;
  restartPolicy: { name: string; maximumRetryCount: number };
  nanoCpus: number;
  memory: number;
  labels: Record<string, string>;
  rootMount: boolean;
}
type GivenSettings = Pick<ContainerSettings, 'name' | 'image'> & Partial<ContainerSettings>;

export interface PeerContainer {
  settings: ContainerSettings;
  /** Those that it was connected to by hand. Creating it anew drops them. */
  furtherNetworks: string[];
  /** One that keeps crashing is "restarting". */
  state: 'running' | 'exited' | 'restarting' | 'paused';
  readonly running: boolean;
  /** The last start, as `performance.now()` counts. */
  startedAt: number;
  /** The first of the host ports that the last start chose. */
  chosenPort: number;
  ip: string;
  /** Seconds since 1970. */
  created: number;
  log: string;
}

const DEFAULT_COMMANDS: Record<string, string[] | undefined> = { nginx: ['nginx', '-g', 'daemon off;'] };

/** What the image sets and the container does not, the engine reports as the container's own from then on. */
function withImageDefaults({ image, env = [], cmd = [] }: GivenSettings) {
  const [, name = '', tag = 'latest'] = /([^/:]+)(?::([^/]+))?$/.exec(image) ?? [];
  const imageEnv = [
    'PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin',
    `${name.toUpperCase().replace(/\W/g, '_')}_VERSION=${tag}`,
  ];
  const isUnset = (entry: string) => !env.some((own) => own.split('=')[0] === entry.split('=')[0]);
  return {
    env: [...env, ...imageEnv.filter(isUnset)],
    cmd: cmd.length ? cmd : (DEFAULT_COMMANDS[name] ?? []),
  };
}

/** Drops the members of a create request that are no settings, such as `update`. */
const completed = (given: GivenSettings): ContainerSettings => ({
  name: given.name,
  image: given.image,
  ...withImageDefaults(given),
  runAsRoot: given.runAsRoot ?? false,
  ports: given.ports ?? {},
  volumes: given.volumes ?? [],
  network: given.network ?? 'kvr-network',
  networkMode: given.networkMode ?? '',
  restartPolicy: given.restartPolicy ?? { name: 'always', maximumRetryCount: 0 },
  nanoCpus: given.nanoCpus ?? 0,
  memory: given.memory ?? 0,
  labels: given.labels ?? {},
  rootMount: given.rootMount ?? false,
});

const FIRST_CHOSEN_PORT = 32768;

/** The containers of one node, shared by the families that read or change them. */
export function keepContainers() {
  const containers = new Map<string, PeerContainer>();
  let addresses = 0;
  let nextPort = FIRST_CHOSEN_PORT;

  function setRunning(container: PeerContainer, running: boolean): void {
    container.state = running ? 'running' : 'exited';
    if (running) {
      container.startedAt = performance.now();
      container.chosenPort = nextPort;
      nextPort += Object.keys(container.settings.ports).length;
    }
    const event = running ? 'started' : 'stopped';
    container.log += `\x1b[90m${new Date().toISOString()}\x1b[0m ${container.settings.image} \x1b[1m${event}\x1b[0m\n`;
  }

  return {
    all: () => [...containers.values()],
    has: (name: string) => containers.has(name),
    /** Refuses the request when there is no such container. */
    get(name = ''): PeerContainer {
      const container = containers.get(name);
      if (!container) throw new Refusal(`容器不存在: ${name}`, 404);
      return container;
    },
    /** Creates and starts a container, in place of one of the same name. */
    run(settings: GivenSettings): PeerContainer {
      const number = addresses++;
      const container: PeerContainer = {
        settings: completed(settings),
        furtherNetworks: [],
        state: 'exited',
        get running() {
          return this.state === 'running';
        },
        startedAt: 0,
        chosenPort: 0,
        ip: `172.18.${Math.floor(number / 250)}.${(number % 250) + 2}`,
        created: Math.floor(Date.now() / 1000),
        log: '',
      };
      containers.set(settings.name, container);
      setRunning(container, true);
      return container;
    },
    setRunning,
    remove: (name: string) => containers.delete(name),
  };
}
export type Containers = ReturnType<typeof keepContainers>;
