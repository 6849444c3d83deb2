/** The label that marks the containers which the console created, and its value. */
export const MANAGED_BY_LABEL = 'managed-by';
export const MANAGED_BY_CONSOLE = 'kvr';

export interface ContainerMount {
  source: string;
  destination: string;
  mode: string;
}

/** One container of a node's list. */
export interface ContainerRecord {
  name: string;
  image: string;
  /** "running", "exited", "restarting", "paused" or another state of the engine. */
  state: string;
  /** The state as the agent words it for people. */
  status: string;
  /** By network name. */
  ips?: Record<string, string> | null;
  /** Such as "0.0.0.0:8080->80/tcp" or "443/tcp". */
  ports?: string[] | null;
  mounts?: ContainerMount[] | null;
  command: string;
  /** Seconds since 1970. */
  created?: number;
  managedBy?: string;
  labels?: Record<string, string> | null;
}

type Stateful = Pick<ContainerRecord, 'state'>;

export const isRunning = ({ state }: Stateful) => state === 'running';

/** One that keeps crashing ("restarting") and a paused one have to be stopped too: starting them does nothing. */
export const isStoppable = ({ state }: Stateful) => ['running', 'restarting', 'paused'].includes(state);

export interface PortBinding {
  hostIp: string;
  /** Empty when the node chooses one. */
  hostPort: string;
}

export interface RestartPolicy {
  /** "always", "unless-stopped", "on-failure" or "no". */
  name: string;
  maximumRetryCount: number;
}

export interface ContainerCreateRequest {
  name: string;
  image: string;
  /** Each KEY=VALUE. */
  env: string[];
  cmd: string[];
  runAsRoot: boolean;
  /** By container port, such as "80" or "53/udp". */
  ports?: Record<string, PortBinding[]>;
  /** Paths inside the container; the node chooses where their data lives. */
  volumes?: string[];
  network: string;
  networkMode: string;
  restartPolicy: RestartPolicy;
  /** Billionths of a CPU; 0 when unlimited. */
  nanoCpus: number;
  /** Bytes; 0 when unlimited. */
  memory: number;
  labels: Record<string, string>;
  useMirror: boolean;
  /** Replaces the container of that name and keeps its data. */
  update: boolean;
  /** Maps the container's whole data folder onto its one volume. */
  rootMount: boolean;
  /** Files that the node copies out of the image at the first installation. */
  initFiles?: string[];
}

/** A container's settings, named as in the create request. The agent may leave out whatever is empty. */
export interface ContainerInspectRecord {
  name?: string;
  user?: string;
  image?: string;
  env?: string[] | null;
  cmd?: string[] | string | null;
  runAsRoot?: boolean;
  ports?: Record<string, Partial<PortBinding>[] | null> | null;
  volumes?: string[] | null;
  network?: string;
  networkMode?: string;
  restartPolicy?: Partial<RestartPolicy> | null;
  nanoCpus?: number;
  memory?: number;
  labels?: Record<string, string> | null;
  rootMount?: boolean;
  containerIp?: string;
  /** Not every agent tells. */
  running?: boolean;
}

/** Creates a container anew from the settings that inspecting it returned. */
export type ContainerUpdateRequest = Omit<ContainerInspectRecord, 'user' | 'containerIp'> & { update: true };

export interface ContainerStats {
  running: boolean;
  /** May exceed 100. */
  cpuPercent: number;
  /** Bytes. */
  memUsage: number;
  /** Bytes; 0 when unlimited. */
  memLimit: number;
  memPercent: number;
}

/** A container by its name, and the node that it is on. */
export interface NodeContainer {
  nodeId: string;
  container: string;
}
