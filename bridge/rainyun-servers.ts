import { request } from './declare';

export const SEARCH_TYPES = [
  { label: 'ID', value: 'id' },
  { label: 'IP', value: 'ip' },
  { label: '标签', value: 'tag' },
] as const;

export type RainyunSearchType = (typeof SEARCH_TYPES)[number]['value'];
export type RainyunPowerAction = 'start' | 'stop' | 'reboot';
export type RainyunConsoleType = 'xtermjs' | 'novnc';

/** Sizes are bytes, rates KB/s. */
export interface RainyunServerUsage {
  /** Percent. */
  CPU?: number;
  MaxMem?: number;
  FreeMem?: number;
  DiskTotal?: number;
  DiskUsed?: number;
  NetIn?: number;
  NetOut?: number;
}

/** Where a server without an address of its own is reached. */
export interface RainyunNatEntry {
  NatPublicIP: string;
  NatPublicDomain: string;
  NATSpareDomain: string;
}

/** Keeps Rainyun's own field names. Dates are Unix seconds. */
export interface RainyunServerSummary extends RainyunNatEntry {
  ID: number;
  HostName?: string;
  Tag?: string;
  Status?: string;
  /** Empty or "-" for none. */
  MainIPv4?: string;
  IntIPv4?: string;
  Zone?: string;
  NodeChineseName?: string;
  CPU?: number;
  /** MB. */
  Memory?: number;
  /** GB. */
  Disk?: number;
  /** The plan's bandwidth in Mbps. */
  NetIn?: number;
  NetOut?: number;
  OsName?: string;
  OsChineseName?: string;
  ExpDate?: number;
  AutoRenew?: boolean;
  TrafficBytes?: number;
  TrafficResetDate?: number;
  PlanChargeType?: string;
  PlanChinese?: string;
  /** 0 for no limit. */
  PlanTrafficBaseGb?: number;
  Usage: RainyunServerUsage;
}

export interface RainyunServerListResult {
  total: number;
  page: number;
  pageSize: number;
  hasMore: boolean;
  records: RainyunServerSummary[];
}

export interface RainyunEip {
  Type?: string;
  IP: string;
}

export interface RainyunNatPort {
  ID: number;
  /** Inside the server. */
  PortIn: number;
  PortOut: number;
  PortType?: string;
  Tag?: string;
}

export interface RainyunServerNetworkDetail extends RainyunNatEntry {
  EIPList: RainyunEip[];
  NatList: RainyunNatPort[];
}

export interface RainyunServerQuery {
  page?: number;
  pageSize?: number;
  searchType?: RainyunSearchType;
  keyword?: string;
}

/** An id that a page takes from its address may be a text; the main process checks it. */
interface Account {
  credentialId: number | string;
}
export type RainyunServerRef = Account & { serverId: number };

export const rainyunServers = {
  rainyunServerList:
    request<(query: Account & RainyunServerQuery) => RainyunServerListResult>('rainyunservers:list'),
  rainyunServerOptions: request<() => { searchTypes: typeof SEARCH_TYPES }>('rainyunservers:options'),
  rainyunServerUpdateTag:
    request<(change: RainyunServerRef & { tagName?: string }) => unknown>('rainyunservers:updateTag'),
  rainyunServerDetail:
    request<(server: RainyunServerRef) => RainyunServerNetworkDetail>('rainyunservers:detail'),
  rainyunServerPower:
    request<(order: RainyunServerRef & { action: RainyunPowerAction }) => unknown>('rainyunservers:power'),
  rainyunServerVncUrl:
    request<(server: RainyunServerRef & { consoleType?: RainyunConsoleType }) => string>(
      'rainyunservers:vncUrl',
    ),
};
