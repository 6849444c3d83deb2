import { Refusal } from '../routes';

export interface PortDevice {
  name: string;
  protocol?: string;
  listen_port?: number;
  connect_port?: number;
  raw_listen?: string;
  raw_connect?: string;
  nat?: boolean;
}

export interface Nic {
  name: string;
  nictype: string;
  network?: string;
  parent?: string;
  ipv4_address?: string;
}

export interface Snapshot {
  name: string;
  created_at: string;
  size_bytes: number;
}

export interface Instance {
  name: string;
  type: 'container' | 'virtual-machine';
  status: string;
  image_os: string;
  image_release: string;
  image_variant: string;
  created_at: string;
  last_used_at: string;
  limit_cpu: string;
  limit_memory: string;
  auto_start: boolean;
  root_disk: { pool: string; size?: string };
  initial_user: string;
  initial_password: string;
  address: string;
  /** Only a forced stop or restart ends it. */
  ignoresPowerButton: boolean;
  ports: PortDevice[];
  nics: Nic[];
  snapshots: Snapshot[];
  discs: { device: string; file: string }[];
  driverDisc: string;
}

export interface CachedImage {
  fingerprint: string;
  os: string;
  release: string;
  variant: string;
  description: string;
  type: Instance['type'];
  architecture: string;
  size_bytes: number;
  uploaded_at: string;
}

export const timeText = () => new Date().toLocaleString('sv');

export const isRunning = ({ status }: Instance) => status === 'Running';
export const isMachine = ({ type }: Pick<Instance, 'type'>) => type === 'virtual-machine';

/** What Incus keeps on a virtualization node. It starts uninstalled and empty. */
export function keepVirtHost() {
  const instances = new Map<string, Instance>();
  let lastAddress = 1;

  const host = {
    isReady: false,
    /** How long a task takes. */
    taskMilliseconds: 3000,
    images: [] as CachedImage[],
    all: () => [...instances.values()],
    remove: (name: string) => instances.delete(name),

    get(name = ''): Instance {
      const instance = instances.get(name);
      if (!instance) throw new Refusal(`实例不存在: ${name}`, 404);
      return instance;
    },

    requireReady(): void {
      if (!host.isReady) throw new Refusal('虚拟化环境未就绪', 409);
    },

    requireFreeName(name: string): void {
      if (instances.has(name)) throw new Refusal(`实例已存在: ${name}`, 409);
    },

    /** A running Debian container, unless told otherwise. A node that has an instance is ready. */
    add(given: Partial<Instance> & Pick<Instance, 'name'>): Instance {
      host.requireFreeName(given.name);
      host.isReady = true;
      lastAddress++;
      const instance: Instance = {
        type: 'container',
        status: 'Running',
        image_os: 'Debian',
        image_release: '13',
        image_variant: 'cloud',
        created_at: timeText(),
        last_used_at: timeText(),
        limit_cpu: '',
        limit_memory: '',
        auto_start: false,
        root_disk: { pool: 'default' },
        initial_user: '',
        initial_password: '',
        address: `10.88.${Math.floor(lastAddress / 256)}.${lastAddress % 256}`,
        ignoresPowerButton: false,
        ports: [],
        nics: [{ name: 'eth0', nictype: 'bridged', network: 'incusbr0' }],
        snapshots: [],
        discs: [],
        driverDisc: '',
        ...given,
      };
      instances.set(instance.name, instance);
      return instance;
    },
  };
  return host;
}
export type VirtHost = ReturnType<typeof keepVirtHost>;
