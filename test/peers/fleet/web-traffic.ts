/*
 * Computes a traffic report from formulas instead of reading a log. The query picks day, domain
 * and granularity, `bucketOf` works out one slice of the day, and `analysisOf` derives the
 * summary, rankings and distribution from the sums of those slices, so the figures agree with each
 * other. Nothing is stored: for the same query only the clock changes the result.
 */
import { good, Refusal, type Family } from './routes';

const FILES = ['access.log', 'access-previous.log'];
/** With their parts of all requests. */
const DOMAINS = new Map([
  ['www.example.com', 0.6],
  ['shop.example.com', 0.3],
  ['api.example.com', 0.1],
]);
const URLS = [
  '/',
  '/api/v1/orders',
  '/assets/app.js',
  '/search?keyword=%E6%89%8B%E6%9C%BA&sort=price&page=2&from=home',
  '/login',
  '/favicon.ico',
  '/api/v1/cart',
  '/robots.txt',
];
const BYTES_A_REQUEST = 46_000;
/** The hour in which somebody floods the sites. */
const FLOOD = 15;

/**
 * Today comes first, so an index in this list is also the number of days ago. The Swedish locale
 * writes dates as YYYY-MM-DD.
 */
const lastDays = () =>
  [0, 1, 2].map((days) => new Date(Date.now() - days * 86_400_000).toLocaleDateString('sv'));

function bucketOf(minute: number, secs: number, weight: number) {
  const requests = (perSecond: number) => Math.round(perSecond * secs * weight);
  // Minutes 900 to 959 get the full flood, the rest of the day 3 percent of it.
  const flood = Math.floor(minute / 60) === FLOOD ? 1 : 0.03;
  // The cosine swings from 2 requests a second at minute 240 to 12 at minute 960. The sine looks
  // random, yet gives the same minute the same value each time.
  const status200 = requests(7 - 5 * Math.cos(((minute - 240) / 1440) * 2 * Math.PI) + Math.sin(minute ** 2));
  const [status429, status444, statusOther] = [requests(9 * flood), requests(3 * flood), requests(0.2)];
  const total = status200 + status429 + status444 + statusOther;
  return { minute, secs, total, status200, status429, status444, bytes: status200 * BYTES_A_REQUEST };
}

function analysisOf(query: URLSearchParams) {
  // A day that is missing or not in the list gives -1, which becomes 0, today.
  const day = Math.max(0, lastDays().indexOf(query.get('day') ?? ''));
  // An unknown domain counts as all sites together. The second domain two days ago weighs 0.3 *
  // 0.8 = 0.24.
  const weight = (DOMAINS.get(query.get('domain') ?? '') ?? 1) * (1 - day / 10);
  const now = new Date();
  const lastMinute = day ? 1439 : now.getHours() * 60 + now.getMinutes();
  const wholeDay =
    query.get('granularity') === 'minute'
      ? Array.from({ length: 60 }, (_, index) => bucketOf(Number(query.get('hour')) * 60 + index, 60, weight))
      : Array.from({ length: 24 }, (_, hour) => bucketOf(hour * 60, 3600, weight));
  // Today has no slices that start after the present minute.
  const minutes = wholeDay.filter(({ minute }) => minute <= lastMinute);

  type Bucket = (typeof minutes)[number];
  const sum = (field: keyof Bucket) => minutes.reduce((all, bucket) => all + bucket[field], 0);
  // Rates per second make slices of 60 and 3600 seconds comparable. The leading 0 keeps an empty
  // list from giving -Infinity.
  const peak = (field: keyof Bucket) => Math.max(0, ...minutes.map((bucket) => bucket[field] / bucket.secs));
  const [total, status200, status429, status444] = [
    sum('total'),
    sum('status200'),
    sum('status429'),
    sum('status444'),
  ];
  // The rest of the 429 answers goes to `ip` by subtraction, so rounding loses none: 100 split
  // into 20, 30 and 50.
  const [site, unverified] = [Math.round(status429 * 0.2), Math.round(status429 * 0.3)];
  const powChallenge = Math.round(status200 * 0.02);
  const requestsAt = (rank: number) => Math.round(total / 4 / (rank + 1));

  return {
    summary: {
      total,
      peakQps: Math.ceil(peak('total')),
      avgQps: total / (sum('secs') || 1),
      status200,
      status429,
      status444,
      statusOther: total - status200 - status429 - status444,
      totalBytes: sum('bytes'),
      peakBandwidth: (peak('bytes') * 8) / 1_000_000,
      parseErrors: 2,
    },
    latency: { min: 0.08, p50: 0.86, p90: 24.3, p95: 61.7, p99: 318, avg: 14.2, max: 2481 },
    minutes,
    topIps: Array.from({ length: 10 }, (_, rank) => ({
      ip: rank === 3 ? '2001:db8:85a3:8d3:1319:8a2e:370:7348' : `203.0.113.${17 + rank * 23}`,
      requests: requestsAt(rank),
      bandwidth: requestsAt(rank) * (rank ? BYTES_A_REQUEST : 900),
    })),
    topUrls: URLS.map((url, rank) => ({ url, requests: requestsAt(rank) })),
    rateLimitDistribution: {
      normal: total - status429 - status444 - powChallenge,
      site,
      ip: status429 - site - unverified,
      unverified,
      global: status444,
      powChallenge,
    },
    domains: [...DOMAINS.keys()],
    availableDays: lastDays(),
    aiReport: `【Caddy 访问日志报告】\n总请求：${total}\n状态码：200 ${status200} 次，429 ${status429} 次，444 ${status444} 次`,
  };
}

/** The report that a node makes of its Caddy access logs. */
export const webTraffic: Family = ({ answer }) => {
  answer('GET /caddy/log/files', () => good(FILES.map((name) => ({ name }))));
  answer('GET /caddy/log/analysis', ({ query }) => {
    // The name is only checked; both files yield the same report.
    if (!FILES.includes(query.get('file') ?? '')) throw new Refusal('日志文件不存在', 404);
    return good(analysisOf(query));
  });
};
