/*
 * Turns the state of the Caddy container into the colour and the text of a tag.
 */
import type { TagKind } from '@/lib/tags';
import type { CaddyContainerStatus } from '../types';

export const isRunning = (status?: CaddyContainerStatus) => status?.state === 'running';

export function statusKind(status?: CaddyContainerStatus): TagKind {
  if (isRunning(status)) return 'success';
  return status?.state === 'not_found' ? 'info' : 'danger';
}

/**
 * `exists` is tested before the state. A state without a text here is shown as it is.
 */
export function statusLabel(status: CaddyContainerStatus, whileRunning: string): string {
  if (!status.exists) return '未安装';
  if (isRunning(status)) return whileRunning;
  return status.state === 'exited' ? '已停止' : status.state;
}
