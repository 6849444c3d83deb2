/*
 * Plays the cloud-server part of a Rainyun account from memory. `read` recognises a request by its
 * path, notes it in `calls` and returns the operation's name, whether the key matches, and a `run`
 * that does the work only when called. `run` leads to `list` or to `act`, which both work on the
 * shared `servers` array that `add` fills. Changed tags and states stay in those objects, so later
 * requests see them. A refused operation throws `Refused` out of `run`, not out of `read`.
 */
import type { IncomingMessage } from 'node:http';
import type { RainyunEip, RainyunNatPort } from '@bridge/rainyun-servers';
import type { ServerRecord } from '../../main/rainyun-servers/records';
import { pageOf } from './dns/provider';
import { rainyun } from './dns/rainyun';
import { Refused } from './dns/zone';

export const SERVER_PASSWORD = 'initial-root-password';

const GIGABYTE = 2 ** 30;
const DAY = 86_400;
/**
 * Unix time in whole seconds. A constant such as `NAT_SERVER` fixes its dates once, when the
 * module loads.
 */
export const inDays = (days: number) => Math.floor(Date.now() / 1000) + days * DAY;

export interface Server extends ServerRecord {
  EIPList?: RainyunEip[];
  NatList?: RainyunNatPort[];
  /** Without one, the reply about the console holds no link. */
  consoleUrl?: string;
}

/** A server on a traffic plan that is reached only through forwarded ports. */
export const NAT_SERVER = {
  MainIPv4: '-',
  NatPublicIP: '198.51.100.7',
  NatPublicDomain: 'nat.example.net',
  NATSpareDomain: 'spare.example.net',
  Plan: { charge_type: 'package_traffic', chinese: '流量叠加型', traffic_base_gb: 500 },
  TrafficBytes: 123 * GIGABYTE,
  TrafficResetDate: inDays(12),
  NatList: [
    { ID: 1, PortIn: 22, PortOut: 40022, PortType: 'tcp', Tag: 'SSH' },
    { ID: 2, PortIn: 25565, PortOut: 45565, PortType: 'tcp_udp', Tag: '' },
  ],
} satisfies Partial<Server>;

const newServer = (number: number): Server => ({
  ID: 1000 + number,
  HostName: `host-${number}`,
  Tag: '',
  Status: 'running',
  MainIPv4: `203.0.113.${number}`,
  IntIPv4: `172.16.0.${number}`,
  Zone: '香港三区',
  Node: { ChineseName: '香港 3 号' },
  CPU: 2,
  Memory: 4096,
  Disk: 40,
  NetIn: 100,
  NetOut: 20,
  OsName: 'debian12',
  OsInfo: { chinese_name: 'Debian 12' },
  ExpDate: inDays(90),
  AutoRenew: true,
  Plan: { charge_type: 'package', chinese: 'KVM 标准版' },
  UsageData: {
    CPU: 12.34,
    MaxMem: 4 * GIGABYTE,
    FreeMem: GIGABYTE,
    Disks: { '/': { Total: 40 * GIGABYTE, Used: 12 * GIGABYTE } },
    NetIn: 35.2,
    NetOut: 1536,
  },
});

/**
 * From the column names that a list request filters by to the fields that hold their values. A
 * further filter needs its entry here, since `list` looks the field up by this name.
 */
const COLUMNS = { 'rcs.ID': 'ID', main_ipv4: 'MainIPv4', tag: 'Tag' } as const;
/**
 * Adds the password to a copy, so the stored server never carries it.
 */
const listed = (server: Server) => ({ ...server, DefaultPass: SERVER_PASSWORD });

/** The cloud servers of the Rainyun account that `startDnsProviders` serves. It starts without any. */
export function createRainyunServers() {
  const servers: Server[] = [];
  /** Method, decoded address and body of every request. */
  const calls: string[] = [];

  // Only the first column filter counts, and there must be one, because its entry is destructured
  // at once. The total counts every match before paging, and a page without servers is null, not
  // an empty array.
  function list(options: string) {
    const { columnFilters, page, perPage } = JSON.parse(options);
    const [column, keyword] = Object.entries(columnFilters)[0] as [keyof typeof COLUMNS, string];
    const found = servers.filter((server) => String(server[COLUMNS[column]]).includes(keyword));
    const shown = pageOf(found, page, perPage);
    return { TotalRecords: found.length, Records: shown.length ? shown.map(listed) : null };
  }

  function changeTag(server: Server, tag: string): void {
    // An empty tag passes and so clears the old one; lengths 2 to 32 pass too, while 1 and 33 are
    // refused before anything changes.
    if (tag.length === 1 || tag.length > 32) throw new Refused('标签长度不符合要求');
    server.Tag = tag;
  }

  /** Only Linux has a text console. */
  function consoleOf({ OsName, consoleUrl }: Server, type: string | null) {
    // Other console types are answered for these systems as well.
    if (type === 'xtermjs' && /^(win|mac)/.test(OsName!)) throw new Refused('该系统不支持此控制台');
    return { VNCProxyURL: consoleUrl };
  }

  // Handles the operations on one server. An unknown ID is refused first, whatever the operation.
  // Whatever is not `detail`, `vnc`, `tag` or `stop` leaves the server running, so starting and
  // restarting need no case of their own.
  function act(serverId: number, operation: string, query: URLSearchParams, body: string): object {
    const server = servers.find(({ ID }) => ID === serverId);
    if (!server) throw new Refused('产品不存在');
    if (operation === 'detail')
      return { Data: listed(server), EIPList: server.EIPList ?? null, NatList: server.NatList ?? null };
    if (operation === 'vnc') return consoleOf(server, query.get('console_type'));
    if (operation === 'tag') changeTag(server, JSON.parse(body).tag_name);
    else server.Status = operation === 'stop' ? 'stopped' : 'running';
    return {};
  }

  return {
    servers,
    calls,
    /** The ids count from 1001. */
    add(fields: Partial<Server> = {}): Server {
      // The given fields win over the defaults, even over the ID. The number comes from the
      // array's length, so taking servers out of the array can make an ID come up twice.
      const server = { ...newServer(servers.length + 1), ...fields };
      servers.push(server);
      return server;
    },
    /** Undefined for a request about something else. */
    read({ method, url, headers }: IncomingMessage, body: string) {
      const { pathname, searchParams } = new URL(url!, 'https://rainyun.example');
      // The slash after the ID is required: `/product/rcs/` lists, `/product/rcs/1001/` asks for
      // the details and `/product/rcs/1001/stop` names its action.
      const place = /^\/product\/rcs\/(?:(\d+)\/(\w*))?$/.exec(pathname);
      if (!place) return undefined;
      // Noted before the key is judged and before anything runs, so refused requests are in the
      // list too. The trim drops the space that an empty body leaves.
      calls.push(`${method} ${decodeURIComponent(url!)} ${body}`.trim());
      const [, serverId, action] = place;
      const operation = serverId ? action || 'detail' : 'list';
      return {
        operation,
        authentic: headers['x-api-key'] === rainyun.credential.config.apiKey,
        // Put off until called, so that the caller can look at `authentic` before anything
        // changes.
        run: () =>
          serverId
            ? act(Number(serverId), operation, searchParams, body)
            : list(searchParams.get('options')!),
      };
    },
  };
}
