import { timeAgo } from '@/lib/times';

/** The L2 master writes "-" for a time that has not come. */
export const isTime = (text?: string): text is string => Boolean(text) && text !== '-';

/** With a blank in it, nearly any text that holds a number would pass for a date. */
export const keyTime = (text?: string) =>
  isTime(text)
    ? timeAgo(text.replace(' ', 'T'), { separator: '', dateAfterADay: true, unreadable: text })
    : '-';
