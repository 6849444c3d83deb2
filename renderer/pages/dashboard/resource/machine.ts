/*
 * Formats a node's hardware and monthly traffic, which agents send in megabytes. The placeholders
 * serve as a base over which a reply's texts are spread.
 */
import { formatSize } from '@/lib/size';
import type { MonitorReply } from './api';

export const formatMonthlyTraffic = (megabytes?: number) =>
  formatSize(megabytes, { from: 'MB', decimals: 2 });

/**
 * A missing size counts as 0 and reads 0.00 GB.
 */
export const formatMemory = (megabytes = 0) => `${(megabytes / 1024).toFixed(2)} GB`;

/**
 * Stops at GB, so 2,097,152 MB reads 2048.0 GB, not 2 TB.
 */
export const formatStorage = (megabytes?: number) =>
  formatSize(megabytes, { from: 'MB', largest: 'GB', decimals: { GB: 1 }, zero: '0 GB' });

/** The node's hardware and its traffic of this month, as texts. */
export const UNKNOWN_MACHINE = {
  cpuModel: '',
  cpuCores: '-',
  memory: '-',
  disk: '-',
  upload: '0 GB',
  download: '0 GB',
};
export type Machine = typeof UNKNOWN_MACHINE;

/** What a reply tells about the machine, which may be nothing. */
export function machineOf({ device_info, monthly_traffic }: MonitorReply): Partial<Machine> {
  // An absent part adds no keys at all, so spreading the result leaves earlier texts standing. A
  // present but incomplete device_info does overwrite them.
  return {
    ...(monthly_traffic && {
      upload: formatMonthlyTraffic(monthly_traffic.upload),
      download: formatMonthlyTraffic(monthly_traffic.download),
    }),
    ...(device_info && {
      cpuModel: device_info.CPUModel || '未知型号',
      cpuCores: device_info.Cores ? `${device_info.Cores}核` : '-',
      memory: formatMemory(device_info.MemorySizeMB),
      disk: formatStorage(device_info.DiskSizeMB),
    }),
  };
}
