/*
 * Answers the API's actions from the account's live sites, so a zone added later shows up at once.
 * Actions on one zone go through `find`, which refuses an unknown id. Lists are cut by `pageOf`,
 * while their total is counted before the cut. Timing data is not stored but computed from the
 * number of zones asked for.
 */
import type { Client } from 'tencentcloud-sdk-nodejs-teo/tencentcloud/services/teo/v20220901/teo_client';
import { Refused } from '../dns/zone';
import { purge, type Account } from './account';
import { timingRecord } from './traffic';

export type ActionName =
  | 'DescribeZones'
  | 'DescribeAccelerationDomains'
  | 'CreatePurgeTask'
  | 'DescribePurgeTasks'
  | 'DescribeTimingL7AnalysisData'
  | 'DescribeTimingL7OriginPullData'
  | 'DescribeTopL7AnalysisData';

/** Typed by the real client. Each returns its reply, or throws `Refused`. */
type Actions = {
  /**
   * Takes request and reply from the client's own methods, so a mismatch fails to compile.
   * `Awaited` strips the promise, as the actions here are synchronous.
   */
  [Name in ActionName]: (request: Parameters<Client[Name]>[0]) => Awaited<ReturnType<Client[Name]>>;
};

/**
 * Of 45 entries, `Offset` 40 gives the last 5, and an offset past the end gives an empty page. A
 * `Limit` above `most` is refused, not lowered.
 */
function pageOf<Entry>(entries: Entry[], { Offset = 0, Limit = 20 }, most = 100): Entry[] {
  if (Limit > most) throw new Refused(`Limit 不能超过 ${most}`);
  return entries.slice(Offset, Offset + Limit);
}

export function actionsOf({ sites, find }: Account): Actions {
  // No list, or `*` anywhere in it, means all sites. Otherwise one unknown id refuses the whole
  // request.
  const sitesOf = (zoneIds = ['*']) => (zoneIds.includes('*') ? sites : zoneIds.map(find));
  return {
    DescribeZones(request) {
      const names = request.Filters?.find(({ Name }) => Name === 'zone-name')?.Values;
      // Without the filter `names` is undefined and every zone stays; a filter with an empty list
      // keeps none.
      const zones = sites
        .map(({ zone }) => zone)
        .filter(({ ZoneName }) => names?.includes(ZoneName!) ?? true);
      return { TotalCount: zones.length, Zones: pageOf(zones, request) };
    },
    DescribeAccelerationDomains(request) {
      const { domains } = find(request.ZoneId);
      return { TotalCount: domains.length, AccelerationDomains: pageOf(domains, request, 200) };
    },
    CreatePurgeTask: (request) => purge(find(request.ZoneId), request),
    DescribePurgeTasks(request) {
      const { purges } = find(request.ZoneId);
      return { TotalCount: purges.length, Tasks: pageOf(purges, request) };
    },
    DescribeTimingL7AnalysisData: (request) => ({
      Data: [timingRecord(sitesOf(request.ZoneIds).length, request)],
    }),
    DescribeTimingL7OriginPullData: (request) => ({
      TimingDataRecords: [timingRecord(sitesOf(request.ZoneIds).length, request)],
    }),
    // The values just fall with the position: three domains get 3, 2 and 1.
    DescribeTopL7AnalysisData: ({ ZoneIds }) => ({
      Data: sitesOf(ZoneIds).map(({ zone, domains }) => ({
        TypeKey: zone.ZoneId!,
        DetailData: domains.map(({ DomainName }, index) => ({
          Key: DomainName!,
          Value: domains.length - index,
        })),
      })),
    }),
  };
}
