/**
 * Describes the alert policy and its rules, and turns a partly filled stored policy into a
 * complete one. The `RULES` table gives the titles, the limits and their initial values, and
 * `completeRules` walks it to build each rule, so stored rules that it does not list are dropped.
 * `completePolicy` fills the other fields and chooses which rules to start from.
 */
type RuleName = 'node_offline' | 'probe_failed' | 'resource_high' | 'sync_timeout' | 'cert_error';
type LimitName = 'threshold' | 'cpu' | 'memory' | 'disk';
type Rule = { enabled: boolean } & Partial<Record<LimitName, number>>;

export interface AlertPolicy {
  enabled: boolean;
  recipients: string[];
  /** Minutes. */
  cooldown: number;
  daily_limit: number;
  rules: Record<RuleName, Rule>;
}

/**
 * Loosens one level only, which is why `StoredPolicy` applies it again to the rules and to the
 * fields of each rule.
 */
type Sparse<Fields> = { [Name in keyof Fields]?: Fields[Name] | null };

/** As the L2 master returns it: any field may be missing or null. */
export type StoredPolicy = Sparse<
  Omit<AlertPolicy, 'rules'> & { rules: Sparse<Record<RuleName, Sparse<Rule>>> }
>;

interface RuleInfo {
  name: RuleName;
  title: string;
  description: string;
  /** Each from 1 to 100. */
  limits?: { name: LimitName; label: string; initial: number }[];
  unit?: string;
}

export const DEFAULT_COOLDOWN = 10;
export const DEFAULT_DAILY_LIMIT = 50;

/**
 * A rule name missing here would be missing from every completed policy, although `AlertPolicy`
 * promises it.
 */
export const RULES: RuleInfo[] = [
  { name: 'node_offline', title: '节点离线', description: '节点超过 3 分钟未上报' },
  {
    name: 'probe_failed',
    title: '探测失败',
    description: '节点可用性检测连续失败达到阈值',
    limits: [{ name: 'threshold', label: '连续失败次数', initial: 3 }],
    unit: '次',
  },
  {
    name: 'resource_high',
    title: '资源过载',
    description: 'CPU / 内存 / 磁盘超阈值 (%)',
    limits: [
      { name: 'cpu', label: 'CPU 阈值', initial: 90 },
      { name: 'memory', label: '内存阈值', initial: 90 },
      { name: 'disk', label: '磁盘阈值', initial: 90 },
    ],
  },
  { name: 'sync_timeout', title: '同步异常', description: 'QEL 同步 CDN 配置超时或失败，需人工检查' },
  { name: 'cert_error', title: '证书异常', description: '证书申请/续期失败' },
];

function completeRules(stored: StoredPolicy['rules']): AlertPolicy['rules'] {
  const rules = RULES.map(({ name, limits = [] }) => {
    // A rule is on unless it is stored as off, whereas the policy as a whole is off by default.
    const rule: Rule = { enabled: stored?.[name]?.enabled ?? true };
    // A stored 0 is kept: { cpu: 0, disk: null } gives cpu 0, memory 90 and disk 90.
    for (const limit of limits) rule[limit.name] = stored?.[name]?.[limit.name] ?? limit.initial;
    return [name, rule];
  });
  // The entries are not typed as pairs, so this yields `any` and the compiler does not check that
  // all names are present.
  return Object.fromEntries(rules);
}

/** Gives what is missing its default; a policy without any rules keeps the `present` ones. */
export const completePolicy = (stored: StoredPolicy = {}, present?: AlertPolicy): AlertPolicy => ({
  enabled: stored.enabled ?? false,
  recipients: [...(stored.recipients || [])],
  cooldown: stored.cooldown ?? DEFAULT_COOLDOWN,
  daily_limit: stored.daily_limit ?? DEFAULT_DAILY_LIMIT,
  rules: completeRules(stored.rules ?? present?.rules),
});
