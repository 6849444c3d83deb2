/*
 * Sorts items into three states by their due time and sums the states up as one alert. The caller
 * passes the current time, so one reading can serve a whole list.
 */
import type { MatterItem } from '@bridge/matters';

const DUE_SOON_MS = 24 * 60 * 60_000;

export type DeadlineState = 'overdue' | 'due-soon' | 'normal';

/** Milliseconds since 1970; the file may hold a date as text. */
export const dueTime = ({ time }: Pick<MatterItem, 'time'>) => new Date(time).getTime();

export function getDeadlineState(item: Pick<MatterItem, 'time'>, now: number): DeadlineState {
  const due = dueTime(item);
  if (!due) return 'normal';
  if (due < now) return 'overdue';
  return due - now <= DUE_SOON_MS ? 'due-soon' : 'normal';
}

export const DEADLINE_LABELS: Record<DeadlineState, string> = {
  overdue: '已过期',
  'due-soon': '即将到期',
  normal: '',
};

/** What stands above the items while some of them want attention. */
export function deadlineAlert(states: DeadlineState[]) {
  const overdue = states.filter((state) => state === 'overdue').length;
  const dueSoon = states.filter((state) => state === 'due-soon').length;
  // A count of 0 stays in the array as 0 until the filter drops it.
  const parts = [
    overdue && `存在 ${overdue} 条已过期事项`,
    dueSoon && `存在 ${dueSoon} 条 24 小时内到期事项`,
  ].filter(Boolean);
  return parts.length
    ? { type: overdue ? ('error' as const) : ('warning' as const), title: parts.join('，') }
    : null;
}
