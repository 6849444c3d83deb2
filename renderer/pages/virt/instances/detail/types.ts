import type { InstanceFacts, InstanceRef, InstanceUsage } from '@/features/virt/types';

/** A proxy device. One without a `listen_port` was made elsewhere and has only its raw texts. */
export interface PortDevice {
  name: string;
  protocol?: string;
  listen_addr?: string;
  listen_port?: number;
  connect_addr?: string;
  connect_port?: number;
  raw_listen?: string;
  raw_connect?: string;
  nat?: boolean;
}

export interface Nic {
  name?: string;
  /** "routed" for one that carries a public address. */
  nictype?: string;
  network?: string;
  parent?: string;
  ipv4_address?: string;
}

export interface VirtInstanceDetail extends InstanceFacts {
  last_used_at?: string;
  initial_user?: string;
  /** Empty unless the instance was created with one by this console. */
  initial_password?: string;
  auto_start?: boolean;
  root_disk?: { pool?: string; size?: string };
  ports?: PortDevice[];
  nics?: Nic[];
  state?: InstanceUsage & { cpu_time_sec?: number; ipv6?: string[] };
}

/** What every tab gets. There is no detail before the first reply and after a failed one. */
export interface TabProps {
  instance: InstanceRef;
  detail?: VirtInstanceDetail;
}
