/** A text that names a moment, or milliseconds since 1970. */
type Time = string | number | null | undefined;

const DAY = { month: '2-digit', day: '2-digit' } as const;
const MINUTE = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
const SECOND = { ...MINUTE, second: '2-digit' } as const;

/** Writes times in Chinese, as all the console speaks, whatever language the operator's system has. */
function writer(parts: Intl.DateTimeFormatOptions) {
  const format = new Intl.DateTimeFormat('zh-CN', parts);
  return (time?: Time): string => {
    if (!time) return '';
    const date = new Date(time);
    return Number.isNaN(date.getTime()) ? String(time) : format.format(date);
  };
}

// All in local time, and empty without a time.

/** 14:03 */
export const hourMinute = writer(MINUTE);

/** 14:03:27 */
export const clockTime = writer(SECOND);

/** 12/21 17:51:19 */
export const dayTime = writer({ ...DAY, ...SECOND });

/** 2026/12/21 17:51 */
export const minuteTime = writer({ year: 'numeric', ...DAY, ...MINUTE });

/** 2026/12/21 17:51:19 */
export const localDateTime = writer({ year: 'numeric', ...DAY, ...SECOND });
