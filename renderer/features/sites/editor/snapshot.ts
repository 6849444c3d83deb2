import { parseRateSettings, parseRedirects, parseRoutes, parseTexts } from '../fields';
import type { SiteRecord } from '../types';

/** What only a node's site, or only an edge site, has to tell. */
export interface SnapshotDetails {
  /** A line before the site's id. */
  place?: string;
  /** The line after its domains. */
  detail: string;
  https: string;
}

const section = (title: string, lines: string[], none: string) => [
  '',
  title,
  ...(lines.length ? lines : [none]).map((line) => `  ${line}`),
];

function rateLimitLines(text: string): string[] {
  const limit = parseRateSettings(text);
  if (!limit?.enabled) return [];
  const proofOfWork = [
    `触发阈值 ${limit.pow_trigger}`,
    `难度 ${limit.pow_difficulty}`,
    `未验证IP QPS ${limit.pow_unverified_limit}`,
    `验证有效期 ${limit.pow_window}`,
    `防护时长 ${limit.pow_protection}`,
  ].join('，');
  return [
    `站点QPS：${limit.site}`,
    `单IP QPS：${limit.ip}`,
    `PoW：${limit.pow_trigger > 0 ? proofOfWork : '未启用'}`,
  ];
}

/** A site's configuration as the assistant gets it. No certificate ever enters it. */
export function buildSnapshot(site: SiteRecord, { place, detail, https }: SnapshotDetails): string {
  const routes = parseRoutes(site.routes).map(
    ({ path, backend, backends }) => `${path} → ${backends.length ? backends.join(', ') : backend}`,
  );
  const patterns = parseTexts(site.blacklist).map((pattern) => `- ${pattern}`);
  const redirects = parseRedirects(site.redirects).map(({ path, url, code }) => `${path} → ${url} (${code})`);
  return [
    '【站点配置快照】',
    '',
    ...(place ? [place] : []),
    `站点ID：#${site.id}`,
    `启用状态：${site.enabled ? '启用' : '禁用'}`,
    '',
    `域名：${parseTexts(site.domains).join(', ') || (site.domains ?? '')}`,
    detail,
    `SPA：${site.spa ? '是' : '否'}`,
    `HTTPS：${https}（证书内容已脱敏）`,
    ...section('路由/反向代理：', routes, '无（静态文件服务）'),
    ...section('URL 黑名单（路径正则）：', patterns, '无'),
    ...section('重定向：', redirects, '无'),
    ...section('CC 防护/限流：', rateLimitLines(site.rate_limit), '未启用'),
  ].join('\n');
}
