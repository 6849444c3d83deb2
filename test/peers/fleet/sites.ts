/*
 * Answers the Caddy site paths for a node and for the L2 master, which share the editing of sites
 * and differ in how they apply it. An edit changes the stored record at once and raises the count
 * of changes; applying loads the sites into Caddy and moves `applied` up to that count, and the
 * difference is what shows as pending. A node applies in a task and has a container that can be
 * started and stopped. The master applies within the request, raises a version for its edge nodes
 * and takes site content as ZIP archives.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { buffer } from 'node:stream/consumers';
import { loadIntoCaddy } from './caddy-config';
import { placeIn } from './data-root';
import { good, Refusal, type Family, type Peer } from './routes';
import type { PeerSite } from './site-store';

const FIXED_FIELDS = ['id', 'content_version', 'created_at', 'updated_at'];

/**
 * `domains` is JSON text: `["a","b"]` gives two entries, `"a"` gives one because of `flat`, and
 * text that is not JSON gives none.
 */
function domainsOf({ domains }: Pick<PeerSite, 'domains'>): unknown[] {
  try {
    return [JSON.parse(domains)].flat();
  } catch {
    return [];
  }
}

interface SiteRules {
  /** Two sites may share a domain only where this differs. */
  listensOn: (site: Partial<PeerSite>) => string;
  created?: (site: PeerSite) => void;
  /** Returns the reply's message. */
  removed?: (site: PeerSite, query: URLSearchParams) => string;
}

/** What a node agent and the L2 master answer alike. */
function siteRoutes({ answer, sites }: Peer, { listensOn, created, removed }: SiteRules): void {
  // Throws if another site with the same `listensOn` value has one of these domains. A site being
  // edited is left out of its own rivals by its id; a new one has no id yet, so it is compared
  // with all sites.
  function refuseClash(site: Partial<PeerSite> & Pick<PeerSite, 'domains'>): void {
    const rivals = sites
      .all()
      .filter((other) => other.id !== site.id && listensOn(other) === listensOn(site));
    const taken = new Set(rivals.flatMap(domainsOf));
    // Without a message, so that the console's own text shows.
    if (domainsOf(site).some((domain) => taken.has(domain))) throw new Refusal('', 409);
  }

  answer('GET /caddy/sites', () => good(sites.all()));
  answer('GET /caddy/sites/:id', ({ params }) => good(sites.known(params.id)));
  answer('POST /caddy/sites', ({ body: { domains, backend } }) => {
    if (typeof domains !== 'string' || !domainsOf({ domains }).length) throw new Refusal('域名不能为空', 400);
    refuseClash({ domains });
    // Without a backend the site starts with no routes; with one, a single route sends every path
    // to it.
    const routes = backend
      ? [{ path: '/*', backend: `${backend.scheme}://${backend.host}:${backend.port}` }]
      : [];
    const site = sites.add({ domains, routes: JSON.stringify(routes) });
    created?.(site);
    sites.changed();
    return good(site);
  });
  answer('PUT /caddy/sites/:id', ({ params, body: { field, value } }) => {
    const site = sites.known(params.id);
    // The record itself says which fields exist, so a field that belongs to the other kind of site
    // is refused along with the fixed ones.
    if (!(field in site) || FIXED_FIELDS.includes(field)) throw new Refusal(`不支持的字段: ${field}`, 400);
    if (typeof value !== typeof site[field as keyof PeerSite]) throw new Refusal(`字段值无效: ${field}`, 400);
    // Tried on a copy, so a refusal leaves the stored site as it was.
    refuseClash({ ...site, [field]: value });
    // Passing the site along also renews its `updated_at`.
    sites.changed(Object.assign(site, { [field]: value }));
    return good();
  });
  answer('DELETE /caddy/sites/:id', ({ params, query }) => {
    const site = sites.known(params.id);
    sites.remove(site.id);
    sites.changed();
    return good(undefined, { message: removed?.(site, query) ?? '' });
  });

  answer('GET /caddy/config', () => good(sites.config));
  answer('PUT /caddy/config', ({ body }) => {
    sites.config = body;
    sites.changed();
    return good();
  });
}

export const nodeSites: Family = (peer) => {
  const { answer, sites, tasks, root } = peer;
  const folderOf = ({ id }: PeerSite) => placeIn(root, `/caddy/website/${id}`);
  siteRoutes(peer, {
    // `false:80` and `true:80` differ, so two such sites may share a domain. The defaults serve a
    // site not yet stored, which comes with its domains alone.
    listensOn: ({ https_enabled = false, port = 80 }) => `${https_enabled}:${port}`,
    created: (site) => mkdirSync(folderOf(site), { recursive: true }),
    removed(site, query) {
      if (query.get('withDir') !== 'true') return '';
      rmSync(folderOf(site), { recursive: true, force: true });
      return '站点及目录已删除';
    },
  });

  answer('GET /caddy/apply-state', () => good({ pending: sites.changes > sites.applied }));
  answer('POST /caddy/apply', () => {
    // The count is taken at the request. If it is 3 and a fourth change arrives while the task
    // runs, `applied` becomes 3 and the state stays pending.
    const { changes } = sites;
    const done = () => {
      loadIntoCaddy(sites);
      sites.applied = changes;
    };
    return good({ taskId: tasks.start('caddy-apply', { milliseconds: 1000, done }) });
  });

  const now = new Date().toISOString();
  const caddy = {
    exists: true,
    state: 'running',
    image: 'caddy:2.10.2',
    image_tag: '2.10.2',
    created_at: now,
    started_at: now,
    exit_code: 0,
    oom_killed: false,
  };
  answer('GET /caddy/status', () => good(caddy));
  answer('POST /caddy/start', () => {
    Object.assign(caddy, { state: 'running', started_at: new Date().toISOString(), exit_code: 0 });
    const end = () => Object.assign(caddy, { state: 'exited', exit_code: 1 });
    // The start is answered as a success first; half a second later the container shows as exited
    // with code 1.
    if (sites.isPortTaken) setTimeout(end, 500);
    return good();
  });
  answer('POST /caddy/stop', () => {
    caddy.state = 'exited';
    return good();
  });
};

export const edgeSites: Family = (peer) => {
  const { answer, sites } = peer;
  // A constant makes all edge sites rivals, so a domain can belong to one of them whatever its
  // other settings.
  siteRoutes(peer, { listensOn: () => '' });

  answer('GET /caddy/apply-state', () =>
    good({ pending: sites.changes > sites.applied, version: sites.version }),
  );
  answer('POST /caddy/apply', () => {
    loadIntoCaddy(sites);
    sites.applied = sites.changes;
    sites.version++;
    return good();
  });
  answer('GET /caddy/sync-status', () => {
    const last_seen = new Date().toISOString();
    // One node has the current version, the other is one behind and reports an error.
    return good([
      { node_id: '3', status: 'idle', config_version: sites.version, last_seen, error: '' },
      { node_id: '7', status: 'failed', config_version: sites.version - 1, last_seen, error: '磁盘空间不足' },
    ]);
  });

  answer('GET /caddy/storage', () => {
    const used = [...sites.contents.values()].reduce((sum, content) => sum + content.length, 0);
    return good({ used, max: 500 * 1024 * 1024 });
  });
  answer('PUT /caddy/sites/:id/content', async ({ params, request }) => {
    const content = await buffer(request);
    const site = sites.known(params.id);
    // 0x504b is `PK`, the first two bytes of a ZIP archive. The refusal keeps the default status
    // of 200, so the caller has to look at the reply's body.
    if (content.readUInt16BE() !== 0x504b) throw new Refusal('不是 ZIP 文件');
    sites.contents.set(site.id, content);
    // Together with the archive the site's content version goes up, and the change waits for an
    // apply like any other.
    site.content_version!++;
    sites.changed(site);
    return good();
  });
};
