import { splitKeyValue } from '@/features/containers/keyValue';
import type { RestartPolicy } from '@/features/containers/types';
import { EVERY_ADDRESS, LOCAL_ADDRESS, NANO_PER_CPU, type PortRow } from './form';

const DEFAULT_RETRY_COUNT = 5;

/** [[address:]host port:]container port. Unlike docker, a port without an address stays local. */
export function parsePortValue(value: string): PortRow | undefined {
  const [containerPort, hostPort = '', hostIp = LOCAL_ADDRESS, ...more] = value.split(':').reverse();
  if (!containerPort || more.length) return undefined;
  return { containerPort, hostIp: hostIp || EVERY_ADDRESS, hostPort };
}

export interface Mount {
  /** Empty when the line leaves it to the engine. */
  source: string;
  target: string;
}

/** [source:]target[:options] */
export function parseVolumeValue(value: string): Mount {
  const [first = '', second, third = ''] = value.split(':');
  const startsWithDrive = /^[a-z]$/i.test(first) && third.startsWith('/');
  if (startsWithDrive) return { source: `${first}:${second}`, target: third };
  return second === undefined ? { source: '', target: first } : { source: first, target: second };
}

/** The value of --mount, such as type=bind,source=/srv,target=/data,readonly. A field that holds a comma is quoted. */
export function parseMountValue(value: string): Mount {
  const fields = new Map(
    (value.match(/(?:"[^"]*"|[^",])+/g) ?? [])
      .map((field) => splitKeyValue(field.replaceAll('"', '')))
      .map((field) => [field.key.toLowerCase(), field.value]),
  );
  const valueOf = (...names: string[]) => names.map((name) => fields.get(name)).find(Boolean) ?? '';
  // What is in memory keeps no data.
  if (valueOf('type').toLowerCase() === 'tmpfs') return { source: '', target: '' };
  return { source: valueOf('source', 'src'), target: valueOf('target', 'destination', 'dst') };
}

/** Anything but the name of a volume. */
export const isPathOfNode = (source: string) => source !== '' && !/^[a-z\d][\w.-]*$/i.test(source);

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
