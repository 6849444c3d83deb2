import { textsIn } from '../fields';
import type { CaddyGlobalConfig } from '../types';

export interface NumberSetting {
  label: string;
  tip?: string;
  min: number;
  max: number;
  /** The toast for a value out of range. Without one, an emptied box is refused at the field. */
  warning?: string;
}

/** What differs between the global settings of a node and those of the edge. */
export interface GlobalSettings {
  title: string;
  /** On the editor's summary card. */
  hint: string;
  rate: NumberSetting;
  logs: NumberSetting;
  hasCdn: boolean;
  /** Moves a stored number that is out of range to the nearer bound, in place of refusing the save. */
  clamps: boolean;
  /** Refuses a save while the blacklist holds a blank entry. */
  refusesBlanks: boolean;
  /** The dialog has no "取消", cannot be closed while it reads, and shows what was stored after a save. */
  staysOpen: boolean;
  /** The error message of a refused save that has none. */
  refused: string;
}

const RATE_RANGE = { min: 1, max: 1_000_000 };

export const NODE_SETTINGS: GlobalSettings = {
  title: 'Caddy 全局配置',
  hint: 'QPS 限制、CDN 回源 IP 校准、IP 黑名单等',
  rate: { label: '全局 QPS 限制', ...RATE_RANGE, warning: '全局 QPS 限制必须为 1-1000000' },
  logs: { label: '日志保留份数 ( 100m/份 )', min: 1, max: 100, warning: '日志保留天数必须为 1-100' },
  hasCdn: true,
  clamps: false,
  refusesBlanks: true,
  staysOpen: true,
  refused: '保存配置失败',
};

export const EDGE_SETTINGS: GlobalSettings = {
  title: '全局配置',
  hint: 'QPS 限制、IP 黑名单、日志保留等',
  rate: {
    label: '整机 QPS 限制',
    tip: '超过此 QPS 的请求将被直接丢弃',
    ...RATE_RANGE,
    warning: '整机 QPS 限制必须为 1-1000000',
  },
  logs: { label: '日志保留份数', tip: '每个节点访问日志的滚动保留份数（2-100）', min: 2, max: 100 },
  hasCdn: false,
  clamps: true,
  refusesBlanks: false,
  staysOpen: false,
  refused: '保存失败',
};

type Stored = Partial<CaddyGlobalConfig> | null | undefined;

/** A copy with exactly the keys that the back end knows, and the defaults for those that are missing. */
export function normalizeConfig(
  stored: Stored,
  { hasCdn }: GlobalSettings,
  proxies: string[] = [],
): CaddyGlobalConfig {
  const trusted = stored?.cdn?.trusted_proxies;
  return {
    rate_limit_global: stored?.rate_limit_global ?? 10_000,
    ...(hasCdn && {
      cdn: {
        enabled: stored?.cdn?.enabled ?? false,
        trusted_proxies: Array.isArray(trusted) ? textsIn(trusted) : proxies,
      },
    }),
    ip_blacklist: textsIn(stored?.ip_blacklist),
    log: { roll_keep: stored?.log?.roll_keep ?? 7 },
  };
}

const clamp = (value: number, { min, max }: NumberSetting) => Math.min(max, Math.max(min, value));

/** What the dialog starts from. */
export function editableConfig(stored: Stored, settings: GlobalSettings): CaddyGlobalConfig {
  const config = normalizeConfig(stored, settings, ['0.0.0.0/0', '::/0']);
  if (!settings.clamps) return config;
  return {
    ...config,
    rate_limit_global: clamp(config.rate_limit_global, settings.rate),
    log: { roll_keep: clamp(config.log.roll_keep, settings.logs) },
  };
}

const isWithin = (value: number, range: NumberSetting) =>
  Number.isFinite(value) && clamp(value, range) === value;
const hasBlank = (entries: string[] = []) => entries.some((entry) => !entry.trim());

const isUpTo = (most: number) => (digits: string) => /^(0|[1-9]\d*)$/.test(digits) && Number(digits) <= most;

function isRange(text: string): boolean {
  const [address = '', bits = '0', ...rest] = text.split('/');
  const isIPv6 = address.includes(':');
  const parts = address.split('.');
  const isAddress = isIPv6
    ? URL.canParse(`http://[${address}]`)
    : parts.length === 4 && parts.every(isUpTo(255));
  return isAddress && isUpTo(isIPv6 ? 128 : 32)(bits) && !rest.length;
}

export const rangesOf = ({ cdn, ip_blacklist }: CaddyGlobalConfig) => [
  ...(cdn?.trusted_proxies ?? []),
  ...ip_blacklist,
];

/** The first reason why the settings cannot be saved, if any. The addresses in `stored` need no check. */
export function validateConfig(
  config: CaddyGlobalConfig,
  settings: GlobalSettings,
  stored: string[],
): string | undefined {
  if (!isWithin(config.rate_limit_global, settings.rate)) return settings.rate.warning;
  if (!isWithin(config.log.roll_keep, settings.logs)) return settings.logs.warning;
  if (hasBlank(config.cdn?.trusted_proxies)) return '可信代理 IP 不能为空';
  if (settings.refusesBlanks && hasBlank(config.ip_blacklist)) return 'IP 黑名单不能为空';
  // For a single one, the web server would refuse every later change of any site.
  const wrong = rangesOf(config).find((entry) => !stored.includes(entry) && !isRange(entry));
  if (wrong) return `“${wrong}”不是有效的 IP 或 CIDR`;
}
