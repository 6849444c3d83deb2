/*
 * Checks how stored global settings become an editable config and which configs are refused. The
 * cases follow the path of the dialog: `editableConfig` fills and clamps, then `validateConfig`
 * names the first problem.
 */
import { expect, test } from 'vitest';
import {
  EDGE_SETTINGS,
  editableConfig,
  NODE_SETTINGS,
  normalizeConfig,
  rangesOf,
  validateConfig,
} from './settings';

test('a node without trusted proxies offers to trust everyone, while its summary counts none', () => {
  // The cast lets in what the types forbid: a null rate, a blacklist that is no list, and an
  // unknown key, which has to disappear.
  const stored = { rate_limit_global: null, ip_blacklist: {}, extra: 1 } as never;
  expect(editableConfig(stored, NODE_SETTINGS)).toEqual({
    rate_limit_global: 10_000,
    cdn: { enabled: false, trusted_proxies: ['0.0.0.0/0', '::/0'] },
    ip_blacklist: [],
    log: { roll_keep: 7 },
  });
  expect(normalizeConfig(stored, NODE_SETTINGS).cdn?.trusted_proxies).toEqual([]);
});

test('the edge sends back only its three settings, held to their ranges', () => {
  // The edge clamps, so 2,000,000 comes down to 1,000,000 and 0 rises to its minimum of 2.
  const stored = {
    rate_limit_global: 2e6,
    cdn: { enabled: true, trusted_proxies: [] },
    log: { roll_keep: 0 },
  };
  expect(editableConfig(stored, EDGE_SETTINGS)).toEqual({
    rate_limit_global: 1e6,
    ip_blacklist: [],
    log: { roll_keep: 2 },
  });
});

// A node does not clamp, so a stored 0 survives until validation. Rows with two faults pin the
// order of the checks: rate, logs, proxies, blacklist.
test.each([
  [{ rate_limit_global: 0, log: { roll_keep: 0 } }, '全局 QPS 限制必须为 1-1000000'],
  [{ log: { roll_keep: 101 } }, '日志保留天数必须为 1-100'],
  [{ cdn: { enabled: false, trusted_proxies: [' '] }, ip_blacklist: [''] }, '可信代理 IP 不能为空'],
  [{ ip_blacklist: [''] }, 'IP 黑名单不能为空'],
  [{ rate_limit_global: 1, log: { roll_keep: 100 } }, undefined],
])('a node that stored %j is refused a save with %s', (stored, warning) => {
  const config = editableConfig(stored, NODE_SETTINGS);
  expect(validateConfig(config, NODE_SETTINGS, rangesOf(config))).toBe(warning);
});

test('only addresses and ranges can be added', () => {
  const problemOf = (...ip_blacklist: string[]) =>
    validateConfig(editableConfig({ ip_blacklist }, EDGE_SETTINGS), EDGE_SETTINGS, ['1.1.1.1,2.2.2.2']);
  expect(
    problemOf('1.1.1.1,2.2.2.2', '10.0.0.1', '10.0.0.0/8', '0.0.0.0/0', '::1', 'fd00::/8'),
  ).toBeUndefined();
  for (const typed of [
    '1.2.3',
    '1.2.3.256',
    '01.2.3.4',
    '1.2.3.4/33',
    '1.2.3.4/',
    '::/129',
    '1.2.3.4:80',
    'a.test',
  ])
    expect(problemOf(typed)).toBe(`“${typed}”不是有效的 IP 或 CIDR`);
});
