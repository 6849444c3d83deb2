/*
 * Turns a log entry into labelled plain text, one field to a line, with the day's label given by
 * the caller. Empty content is replaced by a fixed phrase, so the last part is never blank.
 */
import type { LogEntry } from '@bridge/logger';
import { tagOf, type TagTable } from '@/lib/tags';
import { localDateTime } from '@/lib/times';

/**
 * `debug` shares its tag with `info` and differs in the label.
 */
export const TYPE_TAGS: TagTable = {
  info: { label: '信息', tag: 'info' },
  error: { label: '错误', tag: 'danger' },
  warning: { label: '警告', tag: 'warning' },
  debug: { label: '调试', tag: 'info' },
};

/** A whole entry, as its dialog shows it. */
export const entryText = (entry: LogEntry, dayLabel: string): string =>
  [
    `日期: ${dayLabel}`,
    `ID: ${entry.id}`,
    `类型: ${tagOf(TYPE_TAGS, entry.type).label}`,
    `标题: ${entry.title}`,
    `时间: ${localDateTime(entry.timestamp)}`,
    '-'.repeat(40),
    '内容:',
    entry.content || '暂无详细内容',
  ].join('\n');
