/*
 * Calls Rainyun's server API with the client of one credential. Reads go through one helper that
 * unwraps the data, and their results are then cut down to named fields or a checked link. Changes
 * return what the client returns. Ids and actions go into the path as they are, so callers must
 * have checked them.
 */
import {
  SEARCH_TYPES,
  type RainyunConsoleType,
  type RainyunEip,
  type RainyunNatEntry,
  type RainyunNatPort,
  type RainyunPowerAction,
  type RainyunSearchType,
  type RainyunServerListResult,
  type RainyunServerNetworkDetail,
  type RainyunServerQuery,
} from '@bridge/rainyun-servers';
import { createClient, type RainyunRequestOptions } from '../cloud/rainyun';
import { pickNatEntry, pickServerFields, type ServerRecord } from './records';

/**
 * The slash at the end matters, as paths are appended directly: 1001 and reboot give
 * /product/rcs/1001/reboot.
 */
const SERVERS = '/product/rcs/';

const SEARCH_FIELD_MAP: Record<RainyunSearchType, string> = { id: 'rcs.ID', ip: 'main_ipv4', tag: 'tag' };

/** A reply without data counts as an empty one. */
async function read<Data>(credentialId: number, path: string, query?: RainyunRequestOptions['query']) {
  const client = createClient(credentialId);
  const reply = await client.request<{ data?: Partial<Data> | null }>('GET', SERVERS + path, { query });
  // Partial, because a reply may lack any field; each caller has to handle that.
  return reply?.data ?? ({} as Partial<Data>);
}

export const getServerOptions = () => ({ searchTypes: SEARCH_TYPES });

export async function getServerList(
  credentialId: number,
  { page = 1, pageSize = 20, searchType = 'id', keyword = '' }: RainyunServerQuery,
): Promise<RainyunServerListResult> {
  // An empty keyword still sends a filter, by default rcs.ID with an empty text.
  const columnFilters = { [SEARCH_FIELD_MAP[searchType]]: keyword };
  const data = await read<{ TotalRecords: number; Records: ServerRecord[] | null }>(credentialId, '', {
    options: { columnFilters, sort: [], page, perPage: pageSize },
  });
  const total = data.TotalRecords ?? 0;
  const records = (data.Records ?? []).map(pickServerFields);
  // Compares with the total, not with the length of this page: page 3 of 5 each ends at 15, so a
  // total of 15 gives false and 16 gives true.
  return { total, page, pageSize, hasMore: page * pageSize < total, records };
}

interface ServerDetail {
  EIPList: RainyunEip[] | null;
  NatList: RainyunNatPort[] | null;
  Data: Partial<RainyunNatEntry> | null;
}

export async function getServerDetail(
  credentialId: number,
  serverId: number,
): Promise<RainyunServerNetworkDetail> {
  const { EIPList, NatList, Data } = await read<ServerDetail>(credentialId, `${serverId}/`);
  // Entries are copied field by field, so anything else they hold is not passed on.
  return {
    EIPList: (EIPList ?? []).map(({ Type, IP }) => ({ Type, IP })),
    NatList: (NatList ?? []).map(({ ID, PortIn, PortOut, PortType, Tag }) => ({
      ID,
      PortIn,
      PortOut,
      PortType,
      Tag,
    })),
    ...pickNatEntry(Data),
  };
}

export const powerAction = (credentialId: number, serverId: number, action: RainyunPowerAction) =>
  createClient(credentialId).request('POST', `${SERVERS}${serverId}/${action}`);

/**
 * A tag left out is sent as an empty text, which clears the server's tag.
 */
export const updateServerTag = (credentialId: number, serverId: number, tagName = '') =>
  createClient(credentialId).request('PATCH', `${SERVERS}${serverId}/tag`, { body: { tag_name: tagName } });

export async function getServerVncUrl(
  credentialId: number,
  serverId: number,
  consoleType: RainyunConsoleType = 'xtermjs',
): Promise<string> {
  const { VNCProxyURL: link } = await read<{ VNCProxyURL: unknown }>(credentialId, `${serverId}/vnc`, {
    console_type: consoleType,
  });
  // The reply is outside data, so a missing, empty or non-text link becomes an error here.
  if (typeof link !== 'string' || !link) throw new Error('获取 VNC 地址失败');
  return link;
}
