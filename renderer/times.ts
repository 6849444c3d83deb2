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

const shown = (time: string | null | undefined, format: (date: Date) => string): string => {
  if (!time) return '';
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? time : format(date);
};

/** 14:03:27, in local time; empty without a time. */
export const clockTime = (time?: string | null) => shown(time, (date) => CLOCK.format(date));

/** 2026/12/21 17:51, in local time; empty without a time. */
export const minuteTime = (time?: string | null) => shown(time, (date) => MINUTE.format(date));

/** Date and time as the operator's system writes them. */
export const localDateTime = (time?: string | null) => shown(time, (date) => date.toLocaleString());

/** Time of day as the operator's system writes it. */
export const localTime = (time?: string | null) => shown(time, (date) => date.toLocaleTimeString());
