/**
 * Turns a chosen span of days into the start and end texts of a query. Midnights are found on the
 * local calendar, then written at China's fixed offset.
 */
export const TIME_RANGES = [
  { value: 'today', label: '今天' },
  { value: 'yesterday', label: '昨天' },
  { value: 'last7days', label: '近7天' },
] as const;
export type TimeRange = (typeof TIME_RANGES)[number]['value'];

/**
 * Today is one of the seven, so last7days goes six back.
 */
const DAYS_BACK = { today: 0, yesterday: 1, last7days: 6 };
/**
 * Added before toISOString, so 16:00 UTC prints as 00:00 of the next day.
 */
const CHINA_OFFSET_MS = 8 * 3600_000;

const inChinaTime = (time: number) => `${new Date(time + CHINA_OFFSET_MS).toISOString().slice(0, 19)}+08:00`;

/** The days are the operator's own; only their instants are written in China's time. */
export function calcTimeRange(range: TimeRange, now = new Date()) {
  const midnight = (daysBack: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysBack).getTime();
  return {
    startTime: inChinaTime(midnight(DAYS_BACK[range])),
    endTime: inChinaTime(range === 'yesterday' ? midnight(0) - 1 : now.getTime()),
  };
}
