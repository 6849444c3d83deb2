/*
 * Turns the state of the switch, its mode and the text of an event into what the page shows.
 */
import type { TagInfo } from '@/lib/tags';
import type { DnsSwitchConfigState } from './api';

type Status = TagInfo & { tip: string };

/**
 * The order matters: `ready` wins over everything, and the last case is left for a configuration
 * that is enabled but not ready. A missing state counts as not configured.
 */
export function statusOf({ ready, config }: DnsSwitchConfigState = {}): Status {
  if (ready) return { tag: 'success', label: '运行中', tip: '探测与解析调和进行中' };
  if (!config) return { tag: 'info', label: '未配置', tip: '点击「配置」开始设置调度域名' };
  if (!config.enabled) return { tag: 'info', label: '未启用', tip: '配置已保存，功能处于关闭状态' };
  return { tag: 'danger', label: '配置异常', tip: '已启用但凭证不可用，请检查凭证' };
}

/** Nothing while the switch runs as usual. */
export function modeOf(mode?: string): Status | undefined {
  if (mode === 'flat')
    return {
      tag: 'warning',
      label: '降级运行',
      tip: '默认线路无健康节点，健康节点（含境外）已临时按默认线路发布',
    };
  if (mode === 'fallback')
    return { tag: 'danger', label: '保底运行', tip: '全部节点不可用，解析已指向保底 IP' };
}

export function eventTone(message?: string) {
  // Tested before the good words, since a message can report a recovery and a failed publication
  // at once.
  if (/失败|暂停|跳过/.test(message ?? '')) return 'danger';
  return /恢复正常|已启用/.test(message ?? '') ? 'success' : 'primary';
}
