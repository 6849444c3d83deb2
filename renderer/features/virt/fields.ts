import { isMachine } from './types';

/** Of instances and snapshots. */
export const NAME_RE = /^[A-Za-z0-9]([A-Za-z0-9-]*[A-Za-z0-9])?$/;
export const LONGEST_NAME = 63;

// What an `el-input-number` takes for each kind of amount.

const WHOLE = { precision: 0, controlsPosition: 'right' } as const;

export const CPU_FIELD = { ...WHOLE, min: 1, max: 256 };
/** In MiB. */
export const MEMORY_FIELD = { ...WHOLE, min: 128, max: 1_048_576, step: 128 };
/** In GB. */
export const DISK_FIELD = { ...WHOLE, min: 1, max: 1024 };
export const PORT_FIELD = { precision: 0, min: 1, max: 65_535, controls: false, align: 'left' } as const;

/** What an empty limit means: a container may use all of its host, and a machine gets what Incus gives by default. */
export const emptyLimits = (instance?: { type?: string }) =>
  isMachine(instance) ? { cpu: '默认（1 核）', memory: '默认（1 GiB）' } : { cpu: '不限', memory: '不限' };

/** Incus tells no size of a machine's disk that was made without one. */
export const DEFAULT_DISK = '默认（通常 10 GiB）';
