const CLOCK = new Intl.DateTimeFormat('zh-CN', {
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  hourCycle: 'h23',
});
const MINUTE = new Intl.DateTimeFormat('zh-CN', {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
});
const SECOND = new Intl.DateTimeFormat('zh-CN', {
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  hourCycle: 'h23',
});

/** A text that names a moment, or milliseconds since 1970. */
type Time = string | number | null | undefined;

const shown = (time: Time, format: (date: Date) => string): string => {
  if (!time) return '';
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? String(time) : format(date);
};

/** 14:03:27, in local time; empty without a time. */
export const clockTime = (time?: Time) => shown(time, (date) => CLOCK.format(date));

/** 14:03, in local time; empty without a time. */
export const hourMinute = (time?: Time) => clockTime(time).slice(0, 5);

/** 2026/12/21 17:51, in local time; empty without a time. */
export const minuteTime = (time?: Time) => shown(time, (date) => MINUTE.format(date));

/** 12/21 17:51:19, in local time; empty without a time. */
export const dayTime = (time?: Time) => shown(time, (date) => SECOND.format(date));

/** Date and time as the operator's system writes them. */
export const localDateTime = (time?: Time) => shown(time, (date) => date.toLocaleString());

/** Time of day as the operator's system writes it. */
export const localTime = (time?: Time) => shown(time, (date) => date.toLocaleTimeString());
