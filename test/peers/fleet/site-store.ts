import { Refusal } from './routes';

const SHARED_FIELDS = {
  enabled: true,
  domains: '[]',
  spa: false,
  https_enabled: false,
  routes: '[]',
  blacklist: '[]',
  redirects: '[]',
  rate_limit: 'null',
};
const NODE_FIELDS = { port: 80, https_auto: true };
const EDGE_FIELDS = { cert_id: 0, content_version: 0, content_url: '' };

interface GlobalConfig {
  rate_limit_global: number;
  ip_blacklist: string[];
  cdn?: { enabled: boolean; trusted_proxies: string[] };
  log: { roll_keep: number };
}

export type PeerSite = { id: number; created_at: string; updated_at: string } & typeof SHARED_FIELDS &
  Partial<typeof NODE_FIELDS & typeof EDGE_FIELDS>;

/** The web sites of a node or of the L2 master, with the settings that hold for all of them. */
export function keepSites(kind: 'node' | 'l2') {
  const records = new Map<number, PeerSite>();
  let lastId = 0;

  const sites = {
    /** Counts the stored changes; those above `applied` are pending. */
    changes: 0,
    applied: 0,
    /** The version that the edge nodes are given. */
    version: 1,
    config: { rate_limit_global: 10_000, ip_blacklist: [], log: { roll_keep: 7 } } as GlobalConfig,
    /** Another program listens on port 80, at which Caddy ends soon after its start. */
    isPortTaken: false,
    /** The archive last uploaded for each edge site. */
    contents: new Map<number, Buffer>(),
    all: () => [...records.values()],
    /** Adds a site that is live already. */
    add(fields: Partial<PeerSite> = {}): PeerSite {
      const now = new Date().toISOString();
      const own = kind === 'node' ? NODE_FIELDS : EDGE_FIELDS;
      const site = { id: ++lastId, ...SHARED_FIELDS, ...own, created_at: now, updated_at: now, ...fields };
      records.set(site.id, site);
      return site;
    },
    known(id: string | number | undefined): PeerSite {
      const site = records.get(Number(id));
      if (!site) throw new Refusal('站点不存在', 404);
      return site;
    },
    remove: (id: number) => records.delete(id),
    /** Notes a change that waits to be applied. */
    changed(site?: PeerSite): void {
      sites.changes++;
      if (site) site.updated_at = new Date().toISOString();
    },
  };
  return sites;
}
export type Sites = ReturnType<typeof keepSites>;
