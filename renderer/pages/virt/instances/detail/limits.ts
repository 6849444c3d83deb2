import { CPU_FIELD, MEMORY_FIELD } from '@/features/virt/fields';
import { isMachine, isRunning } from '@/features/virt/types';
import type { ConfigChange } from './api';
import type { VirtInstanceDetail } from './types';

/** Null is no limit; undefined is a limit that its field cannot hold, such as the CPU set 0-3 or 50% of the memory. */
type Amount = number | null | undefined;

const PREFIXES = 'KMGTPE';

const within = (amount: number, { min, max }: { min: number; max: number }) =>
  amount >= min && amount <= max ? amount : undefined;

export function coresOf({ limit_cpu }: VirtInstanceDetail): Amount {
  if (!limit_cpu) return null;
  return /^\d+$/.test(String(limit_cpu)) ? within(Number(limit_cpu), CPU_FIELD) : undefined;
}

/** Incus counts in bytes, in steps of 1000 (kB, MB) or in steps of 1024 (KiB, MiB). */
export function mebibytesOf({ limit_memory }: VirtInstanceDetail): Amount {
  if (!limit_memory) return null;
  const [, count, prefix, binary] = /^(\d+)(?:([kKMGTPE])(i)?B|B)?$/.exec(limit_memory) ?? [];
  if (!count) return undefined;
  const power = prefix ? PREFIXES.indexOf(prefix.toUpperCase()) + 1 : 0;
  return within(Math.round((Number(count) * (binary ? 1024 : 1000) ** power) / 2 ** 20), MEMORY_FIELD);
}

export function diskGigabytesOf({ root_disk }: VirtInstanceDetail): number | undefined {
  const [, count] = /^(\d+)GiB$/.exec(root_disk?.size ?? '') ?? [];
  return count ? Number(count) : undefined;
}

export interface ConfigForm {
  cpu: number | null;
  memory: number | null;
  autoStart: boolean;
  /** Empty leaves the disk as it is. */
  diskGB: number | null;
}

export const formOf = (detail: VirtInstanceDetail): ConfigForm => ({
  cpu: coresOf(detail) ?? null,
  memory: mebibytesOf(detail) ?? null,
  autoStart: Boolean(detail.auto_start),
  diskGB: null,
});

/** What the operator has changed since the edit began, unless the instance has that value by now. */
export function changeOf(
  form: ConfigForm,
  began: VirtInstanceDetail,
  current: VirtInstanceDetail,
): ConfigChange {
  const first = formOf(began);
  const { cpu, memory, autoStart, diskGB } = form;
  const change: ConfigChange = {};
  if (cpu !== first.cpu && cpu !== coresOf(current)) change.limits_cpu = cpu ? String(cpu) : '';
  if (memory !== first.memory && memory !== mebibytesOf(current))
    change.limits_memory = memory ? `${memory}MiB` : '';
  if (autoStart !== first.autoStart && autoStart !== Boolean(current.auto_start))
    change.auto_start = autoStart;
  if (diskGB) change.disk_size_gb = diskGB;
  return change;
}

/** Why the change would harm the instance. */
export function problemOf({ disk_size_gb, limits_memory }: ConfigChange, current: VirtInstanceDetail) {
  if (disk_size_gb && disk_size_gb <= (diskGigabytesOf(current) ?? Infinity))
    return '磁盘容量仅支持扩容（新值需大于当前值）';
  const used = isRunning(current) && !isMachine(current) ? (current.state?.memory_mb ?? 0) : 0;
  if (limits_memory && Number.parseInt(limits_memory, 10) < used)
    return `内存限制不可低于当前用量（实例当前占用 ${used}MB）`;
}
