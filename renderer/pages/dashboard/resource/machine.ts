import type { MonitorReply } from './monitor';

const in1024 = (size: number, decimals: number) => (size / 1024).toFixed(decimals);

export function formatTraffic(megabytes = 0): string {
  if (!megabytes) return '0 MB';
  if (megabytes < 1024) return `${megabytes.toFixed(2)} MB`;
  const gigabytes = megabytes / 1024;
  return gigabytes < 1024 ? `${gigabytes.toFixed(2)} GB` : `${in1024(gigabytes, 2)} TB`;
}

export const formatMemory = (megabytes = 0) => `${in1024(megabytes, 2)} GB`;

export function formatStorage(megabytes = 0): string {
  if (!megabytes) return '0 GB';
  return megabytes < 1024 ? `${megabytes} MB` : `${in1024(megabytes, 1)} GB`;
}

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
  return {
    ...(monthly_traffic && {
      upload: formatTraffic(monthly_traffic.upload),
      download: formatTraffic(monthly_traffic.download),
    }),
    ...(device_info && {
      cpuModel: device_info.CPUModel || '未知型号',
      cpuCores: device_info.Cores ? `${device_info.Cores}核` : '-',
      memory: formatMemory(device_info.MemorySizeMB),
      disk: formatStorage(device_info.DiskSizeMB),
    }),
  };
}
