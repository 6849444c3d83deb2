/*
 * Keeps zones in memory, each in one record with its domains and its purge tasks. `add` builds a
 * record from defaults that the caller can override, `find` gets it back by zone id or throws, and
 * `purge` writes tasks straight into the record it is given. Times are counted from the moment of
 * the call, so the samples have the same age whenever they are made.
 */
import { randomUUID } from 'node:crypto';
import type * as Teo from 'tencentcloud-sdk-nodejs-teo/tencentcloud/services/teo/v20220901/teo_models';
import { Refused } from '../dns/zone';

export interface Site {
  zone: Teo.Zone;
  domains: Teo.AccelerationDomain[];
  /** The newest first. */
  purges: Teo.Task[];
}

const DAY_MS = 86_400_000;
/**
 * Negative days lie in the past. The fraction is dropped: `08:00:00.123Z` becomes `08:00:00Z`.
 */
const daysFromNow = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString().replace(/\.\d+/, '');

const domainOf = (DomainName: string): Teo.AccelerationDomain => ({
  DomainName,
  DomainStatus: 'online',
  Cname: `${DomainName}.eo.example.net`,
  IdentificationStatus: 'finished',
  OriginDetail: { OriginType: 'IP_DOMAIN', Origin: '203.0.113.10' },
  OriginProtocol: 'FOLLOW',
  CreatedOn: daysFromNow(-80),
});

/** Records the targets that belong to the site, and returns the others as one refusal. */
export function purge(
  site: Site,
  { Type, Targets = [''], Method }: Teo.CreatePurgeTaskRequest,
): Teo.CreatePurgeTaskResponse {
  // Shared by all tasks of the request: three accepted targets leave three tasks with one `JobId`.
  const JobId = randomUUID();
  const isOwn = (target: string) => {
    // These types name no host to compare. With the default target `''`, a `purge_all` still
    // leaves one task.
    if (Type === 'purge_all' || Type === 'purge_cache_tag') return true;
    const host = Type === 'purge_host' ? target : URL.parse(target)?.hostname;
    return site.domains.some(({ DomainName }) => DomainName === host);
  };
  const now = daysFromNow(0);
  for (const Target of Targets.filter(isOwn))
    site.purges.unshift({ JobId, Type, Method, Target, Status: 'success', CreateTime: now, UpdateTime: now });
  const refused = Targets.filter((target) => !isOwn(target));
  return { JobId, FailedList: refused.length ? [{ Reason: '域名不属于该站点', Targets: refused }] : [] };
}

export type Account = ReturnType<typeof createAccount>;

export function createAccount() {
  const sites: Site[] = [];
  return {
    sites,
    /** An active zone with the id `zone-<name>`, and a domain for each of `hosts`. */
    add(ZoneName: string, hosts = ['www'], fields: Teo.Zone = {}): Site {
      const zone: Teo.Zone = {
        ZoneId: `zone-${ZoneName}`,
        ZoneName,
        Area: 'global',
        Type: 'partial',
        Status: 'active',
        ActiveStatus: 'active',
        Paused: false,
        CnameStatus: 'finished',
        CreatedOn: daysFromNow(-90),
        ModifiedOn: daysFromNow(-3),
        Resources: [
          {
            Id: 'plan-1',
            PlanId: 'edgeone-1',
            Status: 'normal',
            Area: 'global',
            ExpireTime: daysFromNow(275),
          },
        ],
        ...fields,
      };
      // The hosts are prefixed to the `ZoneName` argument: `shop` in `example.org` becomes
      // `shop.example.org`.
      const site = { zone, domains: hosts.map((host) => domainOf(`${host}.${ZoneName}`)), purges: [] };
      sites.push(site);
      return site;
    },
    find(zoneId?: string): Site {
      const site = sites.find(({ zone }) => zone.ZoneId === zoneId);
      if (!site) throw new Refused('站点不存在。');
      return site;
    },
  };
}
