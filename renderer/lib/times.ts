/** A text that names a moment, or milliseconds since 1970. */
type Time = string | number | null | undefined;

const DAY = { month: '2-digit', day: '2-digit' } as const;
const MINUTE = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
const SECOND = { ...MINUTE, second: '2-digit' } as const;

export interface TimeFallbacks {
  /** For no time at all; an empty text by default. */
  empty?: string;
  /** For a text that is no time; by default it is shown as it came. */
  unreadable?: string;
}

function formatter(format: (date: Date) => string) {
  return (time?: Time, { empty = '', unreadable }: TimeFallbacks = {}): string => {
    if (!time) return empty;
    const date = new Date(time);
    return Number.isNaN(date.getTime()) ? (unreadable ?? String(time)) : format(date);
  };
}

/** In Chinese, like the whole console, whatever the language of the operator's system. */
const inChinese = (parts: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat('zh-CN', parts).format;

// All in local time.

/** 14:03 */
export const hourMinute = formatter(inChinese(MINUTE));

/** 14:03:27 */
export const clockTime = formatter(inChinese(SECOND));

/** 2026/12/21 */
export const dateOnly = formatter(inChinese({ year: 'numeric', ...DAY }));

/** 12/21 17:51 */
export const dayMinute = formatter(inChinese({ ...DAY, ...MINUTE }));

/** 12/21 17:51:19 */
export const dayTime = formatter(inChinese({ ...DAY, ...SECOND }));

/** 2026/12/21 17:51 */
export const minuteTime = formatter(inChinese({ year: 'numeric', ...DAY, ...MINUTE }));

/** 2026/12/21 17:51:19 */
export const localDateTime = formatter(inChinese({ year: 'numeric', ...DAY, ...SECOND }));

/** 2026-12-21 */
export const hyphenDate = formatter((date) => dateOnly(date.getTime()).replaceAll('/', '-'));

/** 2026-12-21 17:51 */
export const hyphenTime = formatter((date) => minuteTime(date.getTime()).replaceAll('/', '-'));

/** 2026-12-21 17:51:19 */
export const hyphenDateTime = formatter((date) => localDateTime(date.getTime()).replaceAll('/', '-'));

/** An hour of the day: 09 时 */
export const hourText = (hour: number) => `${String(hour).padStart(2, '0')} 时`;

export interface AgeFormat extends TimeFallbacks {
  /** Between number and unit. */
  separator?: string;
  /** From 24 hours on, shows the date and time in place of the days. */
  dateAfterADay?: boolean;
  now?: number;
}

/** 刚刚, 5 分钟前, 3 小时前, 2 天前; always rounded down. */
export function timeAgo(time: Time, format: AgeFormat = {}): string {
  const { separator = ' ', dateAfterADay, now = Date.now() } = format;
  return formatter((date) => {
    const minutes = Math.floor((now - date.getTime()) / 60_000);
    const hours = Math.floor(minutes / 60);
    if (minutes < 1) return '刚刚';
    if (hours < 1) return `${minutes}${separator}分钟前`;
    if (hours < 24) return `${hours}${separator}小时前`;
    return dateAfterADay ? localDateTime(time) : `${Math.floor(hours / 24)}${separator}天前`;
  })(time, format);
}
