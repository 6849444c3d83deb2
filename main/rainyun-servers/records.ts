/*
 * Turns a server record of Rainyun into the flat summary that windows get. pickServerFields builds
 * a new object, lifts values out of the nested parts and leaves the NAT names to pickNatEntry,
 * which also works on its own. Nested parts that are null or absent do not throw.
 */
import type { RainyunNatEntry, RainyunServerSummary, RainyunServerUsage } from '@bridge/rainyun-servers';

/**
 * The summary has these flat, the record has them nested, so ServerRecord drops them and declares
 * their sources instead: NodeChineseName comes from Node.ChineseName.
 */
type NestedFields =
  'NodeChineseName' | 'OsChineseName' | 'PlanChargeType' | 'PlanChinese' | 'PlanTrafficBaseGb' | 'Usage';

/** What the console reads of a server as Rainyun lists it. */
export interface ServerRecord
  extends Omit<RainyunServerSummary, NestedFields | keyof RainyunNatEntry>, Partial<RainyunNatEntry> {
  Node?: { ChineseName?: string } | null;
  OsInfo?: { chinese_name?: string } | null;
  Plan?: { charge_type?: string; chinese?: string; traffic_base_gb?: number } | null;
  UsageData?:
    | (Omit<RainyunServerUsage, 'DiskTotal' | 'DiskUsed'> & {
        Disks?: Record<string, { Total?: number; Used?: number }> | null;
      })
    | null;
}

/**
 * Absent names become empty strings, while the other picked fields stay undefined.
 */
export const pickNatEntry = (record?: Partial<RainyunNatEntry> | null): RainyunNatEntry => ({
  NatPublicIP: record?.NatPublicIP ?? '',
  NatPublicDomain: record?.NatPublicDomain ?? '',
  NATSpareDomain: record?.NATSpareDomain ?? '',
});

/**
 * Disk figures come from the '/' entry alone; other disks are not added up. Without usage data the
 * result is still an object, with every field undefined.
 */
const pickUsage = (usage: ServerRecord['UsageData']): RainyunServerUsage => ({
  CPU: usage?.CPU,
  MaxMem: usage?.MaxMem,
  FreeMem: usage?.FreeMem,
  DiskTotal: usage?.Disks?.['/']?.Total,
  DiskUsed: usage?.Disks?.['/']?.Used,
  NetIn: usage?.NetIn,
  NetOut: usage?.NetOut,
});

/** Field by field: the record also holds the server's initial password, which no window may get. */
export const pickServerFields = (record: ServerRecord): RainyunServerSummary => ({
  ID: record.ID,
  HostName: record.HostName,
  Tag: record.Tag,
  Status: record.Status,
  MainIPv4: record.MainIPv4,
  IntIPv4: record.IntIPv4,
  Zone: record.Zone,
  NodeChineseName: record.Node?.ChineseName,
  ...pickNatEntry(record),
  CPU: record.CPU,
  Memory: record.Memory,
  Disk: record.Disk,
  NetIn: record.NetIn,
  NetOut: record.NetOut,
  OsName: record.OsName,
  OsChineseName: record.OsInfo?.chinese_name,
  ExpDate: record.ExpDate,
  AutoRenew: record.AutoRenew,
  TrafficBytes: record.TrafficBytes,
  TrafficResetDate: record.TrafficResetDate,
  PlanChargeType: record.Plan?.charge_type,
  PlanChinese: record.Plan?.chinese,
  PlanTrafficBaseGb: record.Plan?.traffic_base_gb,
  Usage: pickUsage(record.UsageData),
});
