import type { TaskLogEntry } from '@bridge/task';

const MAX_ENTRIES = 1000;
const KEPT_ENTRIES = 500;
/** A window asks for the whole log again and again, so it must stay small enough to cross quickly. */
const MAX_BYTES = 1024 * 1024;

/** Keeps in a task's log the end of what its job says. */
export function writeLog(entries: TaskLogEntry[]) {
  let bytes = 0;

  function append(message: string): void {
    entries.push({ timestamp: new Date().toISOString(), message });
    bytes += Buffer.byteLength(message);
  }

  function dropOldest(count: number): void {
    for (const { message } of entries.splice(0, count)) bytes -= Buffer.byteLength(message);
  }

  return {
    /** Takes the message whatever the log holds. */
    append,
    add(message: string): void {
      append(message);
      if (entries.length > MAX_ENTRIES) dropOldest(entries.length - KEPT_ENTRIES);
      while (bytes > MAX_BYTES && entries.length > 1) dropOldest(1);
    },
  };
}
