/*
 * Turns the facts and figures of instances into the texts that are shown for them. A value that is
 * missing does not end up as "undefined" in a label: it becomes a hyphen, or, for a limit, the
 * wording from emptyLimits.
 */
import { emptyLimits } from '@/features/virt/fields';
import type { InstanceFacts, InstanceUsage } from '@/features/virt/types';
import { formatSize } from '@/lib/size';
import type { TagTable } from '@/lib/tags';

export const PAGE_SIZES = [20, 50, 100];

/** The settled states; every other is a transition. */
export const STATUS_MAP: TagTable = {
  Running: { label: '运行中', tag: 'success' },
  Stopped: { label: '已停止', tag: 'info' },
  Frozen: { label: '已冻结', tag: 'warning' },
  Error: { label: '错误', tag: 'danger' },
};

/**
 * Shared by both size formats, so that they differ just in the separator and in what nothing looks
 * like.
 */
const DIGITS = { decimals: { KB: 1, MB: 1, GB: 2 }, largest: 'GB' } as const;

/** 1.5KB, and 0B for nothing. */
export const fmtBytes = (bytes?: number) => formatSize(bytes, { ...DIGITS, separator: '' });

/** 1.5 KB, and a hyphen for nothing. */
export const fmtStoredBytes = (bytes?: number) => formatSize(bytes, { ...DIGITS, zero: '-' });

/**
 * Skips undefined and empty words, so no double space is left: "debian", undefined and "cloud"
 * give "debian cloud".
 */
export const joinWords = (...words: (string | undefined)[]) => words.filter(Boolean).join(' ');

export const imageLabel = ({ image_os, image_release, image_variant }: InstanceFacts = {}) =>
  joinWords(image_os, image_release, image_variant) || '-';

/**
 * The limit may also be a CPU set, which gets the unit all the same: 0-3 reads "0-3 核".
 */
export const cpuLimitLabel = (instance?: InstanceFacts) =>
  instance?.limit_cpu ? `${instance.limit_cpu} 核` : emptyLimits(instance).cpu;

export const memoryLimitLabel = (instance?: InstanceFacts) =>
  instance?.limit_memory || emptyLimits(instance).memory;

/**
 * A label that reads 不限 is dropped, so a CPU limit of 2 beside such a memory label gives "2 核"
 * alone. When both are dropped, a single 不限 stands for the pair.
 */
export const limitsLabel = (instance: InstanceFacts) =>
  [cpuLimitLabel(instance), memoryLimitLabel(instance)].filter((label) => label !== '不限').join(' / ') ||
  '不限';

/** The agent sends a negative number for a figure that it does not have. */
export const figureLabel = (figure: number | undefined, unit: string) =>
  typeof figure === 'number' && figure >= 0 ? `${figure}${unit}` : '-';

/**
 * Zero counts as missing here, whereas figureLabel keeps it: 0 with the unit % reads "0%".
 */
export const memoryLabel = ({ memory_mb }: InstanceUsage) => (memory_mb ? `${memory_mb} MB` : '-');

/**
 * One direction with traffic is enough to show both; the idle one then reads 0B.
 */
export const trafficLabel = ({ rx_bytes, tx_bytes }: InstanceUsage) =>
  rx_bytes || tx_bytes ? `↓${fmtBytes(rx_bytes)} ↑${fmtBytes(tx_bytes)}` : '-';
