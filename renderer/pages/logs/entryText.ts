import type { LogEntry } from '@bridge/logger';
import { localDateTime } from '@/lib/times';

const TYPE_TAGS = {
  info: { text: '信息', type: 'info' },
  error: { text: '错误', type: 'danger' },
  warning: { text: '警告', type: 'warning' },
  debug: { text: '调试', type: 'info' },
} as const;

export const typeTag = (type: string) =>
  TYPE_TAGS[type as keyof typeof TYPE_TAGS] ?? { text: type, type: 'info' as const };

/** A whole entry, as its dialog shows it. */
export const entryText = (entry: LogEntry, dayLabel: string): string =>
  [
    `日期: ${dayLabel}`,
    `ID: ${entry.id}`,
    `类型: ${typeTag(entry.type).text}`,
    `标题: ${entry.title}`,
    `时间: ${localDateTime(entry.timestamp)}`,
    '-'.repeat(40),
    '内容:',
    entry.content || '暂无详细内容',
  ].join('\n');
