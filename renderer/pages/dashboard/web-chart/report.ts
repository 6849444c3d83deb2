const SUMMARY = [
  'total',
  'peakQps',
  'avgQps',
  'status200',
  'status429',
  'status444',
  'statusOther',
  'totalBytes',
  'peakBandwidth',
  'parseErrors',
] as const;
const LATENCY = ['p50', 'p90', 'p95', 'p99', 'avg', 'max'] as const;
const RATE_LIMITS = ['normal', 'site', 'ip', 'unverified', 'global', 'powChallenge'] as const;
const BUCKET = ['minute', 'total', 'status200', 'status429', 'status444', 'bytes', 'secs'] as const;

type Numbers<Names extends readonly string[]> = Record<Names[number], number>;

/** `minute` is the minute of the day at which it begins, `secs` how long it lasts. */
export type CaddyLogBucket = Numbers<typeof BUCKET>;

export interface CaddyLogAnalysis {
  /** The peak bandwidth is in megabits a second. */
  summary: Numbers<typeof SUMMARY>;
  /** Milliseconds. */
  latency: Numbers<typeof LATENCY>;
  /** Requests by what the rate limits did with them. */
  rateLimitDistribution: Numbers<typeof RATE_LIMITS>;
  minutes: CaddyLogBucket[];
  /** `bandwidth` is the bytes sent to the address. */
  topIps: { ip: string; requests: number; bandwidth: number }[];
  topUrls: { url: string; requests: number }[];
  /** What the report can be narrowed to. */
  domains?: string[] | null;
  availableDays?: string[] | null;
  /** The report as a text for the assistant; older agents send none. */
  aiReport?: string | null;
}

type Gaps<Value> = Value extends (infer Entry)[]
  ? Entry extends object
    ? Gaps<Entry>[]
    : Value
  : { [Name in keyof Value]?: Gaps<Value[Name]> | null };

/** As the agent sends it: anything may be left out or null. */
export type SentAnalysis = Gaps<CaddyLogAnalysis>;

const numbersOf = <Name extends string>(
  names: readonly Name[],
  sent?: Partial<Record<Name, unknown>> | null,
) => Object.fromEntries(names.map((name) => [name, Number(sent?.[name]) || 0])) as Record<Name, number>;

/** A missing number counts as 0, a missing record as all zeros. */
export const completeAnalysis = (sent: SentAnalysis): CaddyLogAnalysis => ({
  ...sent,
  summary: numbersOf(SUMMARY, sent.summary),
  latency: numbersOf(LATENCY, sent.latency),
  rateLimitDistribution: numbersOf(RATE_LIMITS, sent.rateLimitDistribution),
  minutes: (sent.minutes ?? []).map((bucket) => numbersOf(BUCKET, bucket)),
  topIps: (sent.topIps ?? []).map((entry) => ({
    ip: entry?.ip ?? '',
    ...numbersOf(['requests', 'bandwidth'], entry),
  })),
  topUrls: (sent.topUrls ?? []).map((entry) => ({
    url: entry?.url ?? '',
    ...numbersOf(['requests'], entry),
  })),
});
