/*
 * Reduces a node's virtualisation report to one label and colour. obstacleOf names what stands in
 * the way and OBSTACLE_TAGS words it; incusTag asks about a read error and a missing report first,
 * and about the daemon last.
 */
import type { VirtEnvironment } from '@/features/virt/types';
import type { TagInfo } from '@/lib/tags';

/**
 * No report, or one without an install, counts as not installing.
 */
export const isInstalling = (env?: VirtEnvironment) =>
  ['pending', 'running'].includes(env?.install?.state ?? '');

/** What keeps a node from being ready; the first that applies. */
export function obstacleOf(env: VirtEnvironment) {
  if (isInstalling(env)) return 'installing';
  if (env.daemon?.type === 'lxd') return 'lxd';
  // A report that says nothing of the system counts as unsupported too.
  if (env.os?.supported !== true) return 'unsupported';
  return ['failed', 'cancelled'].includes(env.install?.state ?? '') ? 'failed' : 'uninitialised';
}

export const OBSTACLE_TAGS: Record<ReturnType<typeof obstacleOf>, TagInfo> = {
  installing: { label: '初始化进行中', tag: 'warning' },
  lxd: { label: '检测到 LXD', tag: 'danger' },
  unsupported: { label: '系统不支持', tag: 'danger' },
  failed: { label: '初始化未成功', tag: 'danger' },
  uninitialised: { label: '未初始化', tag: 'info' },
};

/** The state that the page's header shows. */
export function incusTag(env: VirtEnvironment | undefined, error: string): TagInfo {
  if (error) return { label: '环境状态获取失败', tag: 'danger' };
  if (!env) return { label: '检测中…', tag: 'info' };
  const obstacle = obstacleOf(env);
  if (obstacle === 'installing') return { label: `初始化中 ${env.install?.progress ?? 0}%`, tag: 'warning' };
  if (obstacle === 'lxd' || obstacle === 'unsupported') return OBSTACLE_TAGS[obstacle];
  // A failed install is not told apart here: without readiness the header reads 未初始化, and with it
  // the daemon's state decides.
  if (!env.ready) return OBSTACLE_TAGS.uninitialised;
  return env.daemon?.active
    ? { label: 'Incus 运行中', tag: 'success' }
    : { label: 'Incus 已停止', tag: 'info' };
}
