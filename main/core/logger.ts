import { appendFileSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { LogEntry } from '@bridge/logger';
import { dataPath } from './files';
import { parseJson } from './json';

/** Null while logging is off: writes are dropped and reads give nothing. */
let logDir: string | null = null;
let sequence = 0;

const twoDigits = (value: number) => String(value).padStart(2, '0');

const formatLocalDate = (time: Date) =>
  `${String(time.getFullYear()).padStart(4, '0')}-${twoDigits(time.getMonth() + 1)}-${twoDigits(time.getDate())}`;

const getLogFilePath = (day = formatLocalDate(new Date())) => join(logDir!, `${day}.jsonl`);

const nextId = () => `${Date.now().toString(36)}-${process.pid.toString(36)}-${(sequence++).toString(36)}`;

function localDay(offset: number): string {
  const day = new Date();
  day.setDate(day.getDate() + offset);
  return formatLocalDate(day);
}

function parseLogLine(line: string): LogEntry | null {
  const entry = parseJson(line.trim()) as LogEntry | null;
  return entry?.id != null && entry.type && entry.title && entry.timestamp ? entry : null;
}

function write(type: string, title: string, content = ''): string | undefined {
  if (!logDir) return;
  try {
    const entry: LogEntry = {
      id: nextId(),
      type: String(type ?? '').trim() || 'info',
      title: String(title ?? '').trim(),
      content: String(content ?? ''),
      timestamp: new Date().toISOString(),
    };
    appendFileSync(getLogFilePath(), `${JSON.stringify(entry)}\n`);
    return entry.id as string;
  } catch {
    // The log never disturbs who writes to it.
  }
}

/** What the program does, for the operator: one file a local day, one entry a line. */
export const logger = {
  init(): void {
    try {
      logDir = dataPath('log');
      mkdirSync(logDir, { recursive: true });
      logger.clean();
    } catch {
      logDir = null;
    }
  },

  write,
  info: (title: string, content?: string) => write('info', title, content),
  error: (title: string, content?: string) => write('error', title, content),
  warning: (title: string, content?: string) => write('warning', title, content),

  /** The entries of one local day, newest first: 0 is today, -1 yesterday. */
  getList(dayOffset = 0): LogEntry[] {
    if (!logDir) return [];
    let text: string;
    try {
      text = readFileSync(getLogFilePath(localDay(Number(dayOffset) || 0)), 'utf8');
    } catch {
      return [];
    }
    return text
      .split(/\r?\n/)
      .map(parseLogLine)
      .filter((entry) => entry !== null)
      .sort((a, b) => (a.timestamp < b.timestamp ? 1 : a.timestamp > b.timestamp ? -1 : 0));
  },

  /** Removes day files older than the days to keep, today included, and returns how many. */
  clean(daysToKeep = 7): number {
    if (!logDir) return 0;
    const oldest = localDay(1 - Math.max(1, Number(daysToKeep) || 7));
    let removed = 0;
    try {
      for (const file of readdirSync(logDir, { withFileTypes: true })) {
        const day = /^(\d{4}-\d{2}-\d{2})\.jsonl$/.exec(file.name)?.[1];
        if (!file.isFile() || !day || day >= oldest) continue;
        try {
          rmSync(join(logDir, file.name));
          removed++;
        } catch {
          // It is tried again at the next start.
        }
      }
    } catch {
      return removed;
    }
    return removed;
  },
};
