/*
 * Pins the text that `buildSnapshot` makes of a site record, once with each section filled and
 * once with fields that hold nothing usable. Both tests go through `snapshotOf`, which lays the
 * fields under test over a bare record.
 */
import { expect, test } from 'vitest';
import type { SiteRecord } from '../types';
import { buildSnapshot } from './snapshot';

const DETAILS = { place: '节点ID：3', detail: '端口：443', https: '自定义证书' };
const snapshotOf = (fields: Partial<SiteRecord>) =>
  buildSnapshot({ id: 7, enabled: true, spa: false, ...fields } as SiteRecord, DETAILS);

test('tells the assistant every part of a site', () => {
  const snapshot = snapshotOf({
    domains: '["a.test","b.test"]',
    routes:
      '[{"path":"/api/*","backend":"http://a:1","backends":[]},{"path":"/*","backends":["http://b:2","http://c:3"]}]',
    blacklist: '["^/admin"]',
    redirects: '[{"path":"/old","url":"/new","code":0}]',
    rate_limit:
      '{"enabled":true,"site":3000,"ip":20,"pow_trigger":200,"pow_unverified_limit":3,"pow_difficulty":20,"pow_window":"5m","pow_protection":"15m"}',
  });
  // The whole text is compared, so blank lines and indents count too. The redirect stored with
  // code 0 comes out as 301, the default of `parseRedirects`.
  expect(snapshot).toBe(`【站点配置快照】

节点ID：3
站点ID：#7
启用状态：启用

域名：a.test, b.test
端口：443
SPA：否
HTTPS：自定义证书（证书内容已脱敏）

路由/反向代理：
  /api/* → http://a:1
  /* → http://b:2, http://c:3

URL 黑名单（路径正则）：
  - ^/admin

重定向：
  /old → /new (301)

CC 防护/限流：
  站点QPS：3000
  单IP QPS：20
  PoW：触发阈值 200，难度 20，未验证IP QPS 3，验证有效期 5m，防护时长 15m`);
});

test.each(['', 'null', '{}', '[]', '[null]', '[1', '7'])('fields that hold %j count as empty', (text) => {
  const snapshot = snapshotOf({
    domains: text,
    routes: text,
    blacklist: text,
    redirects: text,
    rate_limit: text,
  });
  // No text can be read from these values, so the domains line falls back to the stored text
  // itself.
  expect(snapshot).toContain(`\n域名：${text}\n`);
  // Only section entries are indented by two spaces, so the match yields the four fallbacks in
  // section order.
  expect(snapshot.match(/^ {2}.*/gm)).toEqual(['  无（静态文件服务）', '  无', '  无', '  未启用']);
});
