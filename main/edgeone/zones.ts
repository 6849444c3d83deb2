import type {
  EdgeOneDomain,
  EdgeOneDomainList,
  EdgeOneZone,
  EdgeOneZoneOption,
  EdgeOneZonePage,
  EdgeOneZoneResource,
} from '@bridge/edgeone';
import { readAllPages } from '../cloud/pages';
import { withoutAbsent } from '../cloud/rows';
import { createTeoClient, type Teo } from './client';

const PAGE_SIZE = 20;
/** The most that EdgeOne returns at once; without a limit it returns 20. */
const ZONE_OPTION_LIMIT = 100;
const DOMAIN_LIMIT = 200;

const toResource = (resource: Teo.Resource): EdgeOneZoneResource =>
  withoutAbsent({
    instanceId: resource.Id,
    planId: resource.PlanId,
    status: resource.Status,
    area: resource.Area,
    expireTime: resource.ExpireTime,
  });

const toOption = (zone: Teo.Zone): EdgeOneZoneOption => ({ zoneId: zone.ZoneId!, zoneName: zone.ZoneName! });

const toZone = (zone: Teo.Zone): EdgeOneZone =>
  withoutAbsent({
    ...toOption(zone),
    area: zone.Area,
    type: zone.Type,
    status: zone.Status,
    activeStatus: zone.ActiveStatus,
    paused: zone.Paused,
    cnameStatus: zone.CnameStatus,
    createdOn: zone.CreatedOn,
    modifiedOn: zone.ModifiedOn,
    resources: (zone.Resources ?? []).map(toResource),
  });

const toDomain = (domain: Teo.AccelerationDomain): EdgeOneDomain =>
  withoutAbsent({
    domainName: domain.DomainName!,
    domainStatus: domain.DomainStatus,
    cname: domain.Cname,
    originType: domain.OriginDetail?.OriginType ?? '',
    origin: domain.OriginDetail?.Origin ?? '',
    originProtocol: domain.OriginProtocol ?? '',
    identificationStatus: domain.IdentificationStatus ?? '',
    createdOn: domain.CreatedOn,
  });

export async function getZoneList(
  credentialId: number,
  keyword: string,
  page: number,
): Promise<EdgeOneZonePage> {
  const client = await createTeoClient(credentialId);
  const { TotalCount, Zones } = await client.DescribeZones({
    Limit: PAGE_SIZE,
    Offset: (page - 1) * PAGE_SIZE,
    Filters: keyword ? [{ Name: 'zone-name', Values: [keyword] }] : undefined,
  });
  const total = TotalCount ?? 0;
  const zones = (Zones ?? []).map(toZone);
  return { total, page, pageSize: PAGE_SIZE, hasMore: page * PAGE_SIZE < total, zones };
}

export async function getZoneSimpleList(credentialId: number): Promise<EdgeOneZoneOption[]> {
  const client = await createTeoClient(credentialId);
  const zones = await readAllPages(async (_page, offset) => {
    const { Zones, TotalCount } = await client.DescribeZones({ Limit: ZONE_OPTION_LIMIT, Offset: offset });
    return { entries: Zones, total: TotalCount };
  });
  return zones.map(toOption);
}

export async function getAccelerationDomains(
  credentialId: number,
  zoneId: string,
): Promise<EdgeOneDomainList> {
  const client = await createTeoClient(credentialId);
  const domains = await readAllPages(async (_page, offset) => {
    const reply = await client.DescribeAccelerationDomains({
      ZoneId: zoneId,
      Limit: DOMAIN_LIMIT,
      Offset: offset,
    });
    return { entries: reply.AccelerationDomains, total: reply.TotalCount };
  });
  return { totalCount: domains.length, domains: domains.map(toDomain) };
}
