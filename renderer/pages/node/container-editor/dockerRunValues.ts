import type { RestartPolicy } from '@/features/containers/types';
import { EVERY_ADDRESS, LOCAL_ADDRESS, NANO_PER_CPU, type PortRow } from './form';

const DEFAULT_RETRY_COUNT = 5;

/** [[address:]host port:]container port. Unlike docker, a port without an address stays local. */
export function parsePortValue(value: string): PortRow | undefined {
  const [containerPort, hostPort = '', hostIp = LOCAL_ADDRESS, ...more] = value.split(':').reverse();
  if (!containerPort || more.length) return undefined;
  return { containerPort, hostIp: hostIp || EVERY_ADDRESS, hostPort };
}

/** The path inside the container; the node chooses the host's side itself. */
export function parseVolumeValue(value: string): string | undefined {
  const [first = '', second, third] = value.split(':');
  const startsWithDrive = /^[a-z]$/i.test(first) && third?.startsWith('/');
  const target = startsWithDrive ? third : (second ?? first);
  return target?.startsWith('/') ? target : undefined;
}

export const isRootUser = (user: string) => ['0:0', 'root', '0'].includes(user);

/** Bytes; 0 for what cannot be read. */
export function parseMemory(text: string): number {
  const size = /^(\d+(?:\.\d+)?) *(?:b|([kmgt])b?)?$/.exec(text.trim().toLowerCase());
  if (!size) return 0;
  const [, amount, unit = 'b'] = size;
  return Math.round(Number(amount) * 1024 ** 'bkmgt'.indexOf(unit));
}

/** Billionths of a CPU; 0 for what cannot be read. */
export function parseCpus(text: string): number {
  const cpus = Number.parseFloat(text);
  return Number.isFinite(cpus) && cpus > 0 ? Math.round(cpus * NANO_PER_CPU) : 0;
}

export function parseRestartPolicy(value = ''): RestartPolicy {
  if (!value) return { name: 'always', maximumRetryCount: DEFAULT_RETRY_COUNT };
  if (!value.startsWith('on-failure')) return { name: value, maximumRetryCount: 0 };
  const count = Number.parseInt(value.split(':')[1] ?? '', 10);
  return { name: 'on-failure', maximumRetryCount: count > 0 ? count : DEFAULT_RETRY_COUNT };
}
