/*
 * Declares the requests for EdgeOne zones, their acceleration domains, traffic reports and cache
 * purges. A page gets zone ids from the full or the short zone list, then names one zone for
 * domains and purges, or several for a report. The reports share one query and differ in how their
 * answer is keyed. A purge answers with a job id, which the rows of the zone's task list carry
 * too.
 */
import { request } from './declare';

/** A plan of a zone. Here and below, a field that EdgeOne leaves out is absent. */
export interface EdgeOneZoneResource {
  instanceId?: string;
  planId?: string;
  status?: string;
  area?: string;
  expireTime?: string;
}

export interface EdgeOneZoneOption {
  zoneId: string;
  zoneName: string;
}

export interface EdgeOneZone extends EdgeOneZoneOption {
  area?: string;
  /** How the zone is connected: by its name servers, by CNAME or through DNSPod. */
  type?: string;
  status?: string;
  activeStatus?: string;
  paused?: boolean;
  cnameStatus?: string;
  createdOn?: string;
  modifiedOn?: string;
  resources: EdgeOneZoneResource[];
}

export interface EdgeOneZonePage {
  total: number;
  page: number;
  pageSize: number;
  hasMore: boolean;
  zones: EdgeOneZone[];
}

/**
 * The origin fields and `identificationStatus` are required, so whoever fills this must supply a
 * text even where a reply has none.
 */
export interface EdgeOneDomain {
  domainName: string;
  domainStatus?: string;
  cname?: string;
  originType: string;
  origin: string;
  originProtocol: string;
  identificationStatus: string;
  createdOn?: string;
}

export interface EdgeOneDomainList {
  totalCount: number;
  domains: EdgeOneDomain[];
}

/**
 * `as const` keeps the literal names for `L7Metric`. A name added here therefore becomes a
 * required key in both records of a billing report.
 */
export const L7_METRICS = [
  'l7Flow_outFlux',
  'l7Flow_inFlux',
  'l7Flow_flux',
  'l7Flow_outBandwidth',
  'l7Flow_inBandwidth',
  'l7Flow_bandwidth',
  'l7Flow_request',
] as const;
export type L7Metric = (typeof L7_METRICS)[number];

/**
 * These names end differently from those in `L7_METRICS`, so a key of one report finds nothing in
 * the other: `l7Flow_request` is no key here.
 */
export const ORIGIN_PULL_METRICS = [
  'l7Flow_outFlux_hy',
  'l7Flow_outBandwidth_hy',
  'l7Flow_request_hy',
  'l7Flow_inFlux_hy',
  'l7Flow_inBandwidth_hy',
] as const;
export type OriginPullMetric = (typeof ORIGIN_PULL_METRICS)[number];

export interface EdgeOneTimingPoint {
  /** Seconds since 1970. */
  time: number;
  /** Bytes for flux, bits per second for bandwidth, a count for requests. */
  value: number;
}

/**
 * Both records need an entry for each metric; one without data still takes, for example, 0 and an
 * empty list.
 */
export interface EdgeOneTimingReport<Metric extends string> {
  summary: Record<Metric, number>;
  series: Record<Metric, EdgeOneTimingPoint[]>;
}

export interface EdgeOneTopItem {
  name: string;
  value: number;
}

/** Among zone ids, stands for every zone of the account. */
export const ALL_ZONES = '*';

/**
 * The times go out as texts, whereas the points that come back count seconds, so comparing them
 * takes a conversion.
 */
export interface EdgeOneReportQuery {
  /** All zones by default. */
  zoneIds?: string[];
  startTime: string;
  endTime: string;
}

export const PURGE_TYPES = [
  'purge_url',
  'purge_prefix',
  'purge_host',
  'purge_all',
  'purge_cache_tag',
] as const;

export interface EdgeOnePurge {
  type: (typeof PURGE_TYPES)[number];
  /** Needed by every type but `purge_all`. */
  targets?: string[];
  method?: 'invalidate' | 'delete';
}

export interface EdgeOnePurgeFailure {
  target: string;
  reason: string;
}

export interface EdgeOnePurgeResult {
  jobId: string;
  /** The targets that EdgeOne refused; it purges the others. */
  failedList: EdgeOnePurgeFailure[];
}

/**
 * A row names a single target, whereas one purge may list several.
 */
export interface EdgeOnePurgeTask {
  jobId: string;
  status: string;
  target: string;
  type: string;
  createTime: string;
  updateTime: string;
}

export interface EdgeOnePurgeTaskList {
  total: number;
  tasks: EdgeOnePurgeTask[];
}

interface Account {
  credentialId: number;
}
export type EdgeOneZoneOwner = Account & { zoneId: string };
type Report = Account & EdgeOneReportQuery;

export const edgeone = {
  edgeoneZoneList:
    request<(query: Account & { keyword?: string; page?: number }) => EdgeOneZonePage>('edgeone:zoneList'),
  edgeoneZoneSimpleList: request<(account: Account) => EdgeOneZoneOption[]>('edgeone:zoneSimpleList'),
  edgeoneAccelerationDomains: request<(zone: EdgeOneZoneOwner) => EdgeOneDomainList>(
    'edgeone:accelerationDomains',
  ),
  edgeoneBillingData: request<(query: Report) => EdgeOneTimingReport<L7Metric>>('edgeone:billingData'),
  edgeoneOriginPullData:
    request<(query: Report) => EdgeOneTimingReport<OriginPullMetric>>('edgeone:originPullData'),
  edgeoneTopAnalysisData:
    request<(query: Report & { metric: string }) => EdgeOneTopItem[]>('edgeone:topAnalysisData'),
  edgeoneCreatePurgeTask:
    request<(purge: EdgeOneZoneOwner & EdgeOnePurge) => EdgeOnePurgeResult>('edgeone:createPurgeTask'),
  edgeonePurgeTasks: request<(zone: EdgeOneZoneOwner) => EdgeOnePurgeTaskList>('edgeone:purgeTasks'),
};
