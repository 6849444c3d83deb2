import type { TagTable } from '@/lib/tags';
import type { EnvMode } from './types';

export const KEEP_ALIVE_COMMAND = 'tail -f /dev/null';
const MANAGED_COMMAND = 'sh /kvr/entrypoint.sh';

export const MODE_TAGS = {
  pending: { label: '待初始化', tag: 'warning' },
  managed: { label: '已托管', tag: 'success' },
  custom: { label: '自定义命令', tag: 'info' },
} as const satisfies TagTable;

/** The node's list names no modes: the command line tells them. */
export function detectMode(commandLine: string | null | undefined, entrypoint?: string): EnvMode {
  // A missing command line becomes an empty one, which ends as custom.
  const line = commandLine?.trim() ?? '';
  // Drops the entrypoint and exactly one space: "docker-entrypoint.sh tail -f /dev/null" leaves
  // the keep-alive command, while a second space would remain and make the mode custom.
  const command = entrypoint && line.startsWith(`${entrypoint} `) ? line.slice(entrypoint.length + 1) : line;
  if (command === KEEP_ALIVE_COMMAND) return 'pending';
  return command === MANAGED_COMMAND ? 'managed' : 'custom';
}
