/** What a site has on a node and at the edge alike. Its five JSON texts are read by `fields.ts`. */
export interface SiteRecord {
  id: number;
  enabled: boolean;
  spa: boolean;
  https_enabled: boolean;
  domains: string;
  routes: string;
  blacklist: string;
  redirects: string;
  rate_limit: string;
  created_at: string;
  updated_at: string;
}

export interface CaddySiteRecord extends SiteRecord {
  port: number;
  /** The web server obtains and renews the certificate itself. */
  https_auto: boolean;
}

export interface EdgeSiteRecord extends SiteRecord {
  /** A certificate of the L2 master; 0 for none. */
  cert_id: number;
  content_version: number;
  /** Where the edge nodes fetch the content; empty for the uploaded archive. */
  content_url: string;
}

export type SiteValues = Omit<
  CaddySiteRecord & EdgeSiteRecord,
  'id' | 'content_version' | 'created_at' | 'updated_at'
>;
/** What can be saved, one field a request. */
export type SiteField = keyof SiteValues;

export interface SiteRoute {
  path: string;
  backend: string;
  backends: string[];
  policy?: string;
  hostHeader?: string;
  health?: { uri?: string; interval?: string; timeout?: string };
}

export interface RedirectRule {
  path: string;
  url: string;
  code: number;
}

export interface SiteRateLimit {
  enabled: boolean;
  site: number;
  ip: number;
  /** 0 while the proof of work is off. */
  pow_trigger: number;
  pow_unverified_limit: number;
  pow_difficulty: number;
  /** Minutes, as "10m". */
  pow_window: string;
  pow_protection: string;
}

export interface CaddyContainerStatus {
  exists: boolean;
  /** "running", "exited", "not_found" or another state of the container runtime. */
  state: string;
  image: string;
  image_tag: string;
  created_at: string;
  started_at: string;
  exit_code: number;
  oom_killed: boolean;
}

export interface CaddyGlobalConfig {
  rate_limit_global: number;
  /** Only a node has it. */
  cdn?: { enabled: boolean; trusted_proxies: string[] };
  ip_blacklist: string[];
  log: { roll_keep: number };
}
