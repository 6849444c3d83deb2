/** One instance on one node. */
export interface InstanceRef {
  nodeId: string;
  name: string;
}

export interface InstanceFacts {
  name?: string;
  /** "virtual-machine"; anything else is a container. */
  type?: string;
  /** "Running", "Stopped", "Frozen" or "Error"; anything else is a transition. */
  status?: string;
  image_os?: string;
  image_release?: string;
  image_variant?: string;
  created_at?: string;
  /** Both limits are written as Incus holds them; empty is no limit. */
  limit_cpu?: number | string;
  limit_memory?: string;
  /** Negative when the agent has no count. */
  snapshot_count?: number;
}

export interface InstanceUsage {
  /** Negative when the agent has no figure. */
  cpu_percent?: number;
  memory_mb?: number;
  processes?: number;
  rx_bytes?: number;
  tx_bytes?: number;
  ipv4?: string[];
}

export type VirtInstanceSummary = InstanceFacts & InstanceUsage;

export const isMachine = (subject?: { type?: string }) => subject?.type === 'virtual-machine';
export const isRunning = (instance?: InstanceFacts) => instance?.status === 'Running';

export interface DeviceProfile {
  cpu_model?: string;
  cores?: number;
  memory_mb?: number;
  disk_total_gb?: number;
  kernel?: string;
  arch?: string;
}

export interface KvmCheck {
  cpu_flag?: boolean;
  module_loadable?: boolean;
  /** /dev/kvm exists. */
  device?: boolean;
}

export interface VirtEnvironment {
  ready?: boolean;
  /** The last or current initialisation. */
  install?: { state?: string; progress?: number; message?: string; task_id?: string };
  daemon?: { type?: string; active?: boolean };
  os?: { supported?: boolean; pretty_name?: string };
  checked_at?: string;
  lxd_warning?: string;
  profile?: DeviceProfile;
  kvm?: KvmCheck;
}

export interface HostAddress {
  ip: string;
  interface?: string;
  status?: string;
  bindable?: boolean;
  primary?: boolean;
  bound_instance?: string;
}

export interface AddressBinding {
  ip: string;
  instance?: string;
  device?: string;
  conflict?: boolean;
  /** The address has come back to the host and waits to be taken off again. */
  on_host?: boolean;
  /** False for a binding that was made on the command line. */
  managed?: boolean;
}

export interface HostAddressReport {
  patrol?: { interval_sec?: number; last_cycle_at?: string };
  bindings?: AddressBinding[];
  ips?: HostAddress[];
}
