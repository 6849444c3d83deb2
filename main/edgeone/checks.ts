/*
 * Turns the unknown arguments of the EdgeOne requests into typed values and throws at the first
 * fault, so the order of the tests decides which message appears.
 */
import { PURGE_TYPES, type EdgeOnePurge, type EdgeOneReportQuery } from '@bridge/edgeone';
import { positiveInt } from '../core/checks';

const ZONE_ID_MAX = 64;

/**
 * The default replaces undefined alone; null and "2" become NaN and are refused.
 */
export const validatePage = (value: unknown = 1) =>
  positiveInt(typeof value === 'number' ? value : NaN, '参数 page 必须是正整数');

/**
 * Blank text is refused, but spaces around an ID count towards the limit and stay in the result.
 */
export function validateZoneId(value: unknown): string {
  if (typeof value !== 'string' || !value.trim()) throw new Error('缺少参数 zoneId');
  if (value.length > ZONE_ID_MAX) throw new Error(`zoneId 长度不能超过 ${ZONE_ID_MAX} 个字符`);
  return value;
}

function timeText(value: unknown, name: string): string {
  if (typeof value !== 'string' || Number.isNaN(Date.parse(value)))
    throw new Error(`参数 ${name} 必须是有效的时间格式`);
  return value;
}

function validateTimeRange(start: unknown, end: unknown) {
  // Both presence tests come before the format tests: "abc" with an empty end reports the missing
  // end.
  if (!start) throw new Error('缺少参数 startTime');
  if (!end) throw new Error('缺少参数 endTime');
  const startTime = timeText(start, 'startTime');
  const endTime = timeText(end, 'endTime');
  // Compares moments, not text: 2024-03-05T00:00:00+08:00 and 2024-03-04T16:00:00Z are equal and
  // therefore refused.
  if (Date.parse(startTime) >= Date.parse(endTime)) throw new Error('参数 startTime 必须早于 endTime');
  return { startTime, endTime };
}

export function validateReportQuery(args: Record<string, unknown>): EdgeOneReportQuery {
  const zoneIds = args.zoneIds ?? undefined;
  if (zoneIds !== undefined && !Array.isArray(zoneIds)) throw new Error('参数 zoneIds 必须是数组');
  return { zoneIds, ...validateTimeRange(args.startTime, args.endTime) };
}

export function validateMetric(value: unknown): string {
  if (!value) throw new Error('缺少参数 metric');
  if (typeof value !== 'string') throw new Error('参数 metric 必须是字符串');
  return value;
}

/** EdgeOne judges the targets and the method. */
export function validatePurge({ type, targets, method }: Record<string, unknown>): EdgeOnePurge {
  if (!type) throw new Error('缺少参数 type');
  if (!PURGE_TYPES.some((known) => known === type))
    throw new Error(`参数 type 必须是以下之一: ${PURGE_TYPES.join(', ')}`);
  // An empty array is truthy, hence the look at its length.
  const hasTargets = Array.isArray(targets) ? targets.length > 0 : Boolean(targets);
  if (!hasTargets && type !== 'purge_all') throw new Error('缺少参数 targets');
  return { type, targets: hasTargets ? targets : undefined, method: method || undefined } as EdgeOnePurge;
}
