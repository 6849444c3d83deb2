import type { L2Config } from '@bridge/l2';
import { membersOf } from '../core/checks';
import { textOf } from '../core/ipc';
import { startTask, taskManager, type AddLog, type OnProgress } from '../task/manager';
import { linkNode } from './link';
import { getL2Config } from './settings';

const TASK_TYPE = 'l2-batch-deploy';
const MOST_NODES = 500;

/** The valid ids, each once, in their order. */
export function normalizeNodeIds(value: unknown): number[] {
  if (!Array.isArray(value)) throw new Error('参数 nodeIds 必须是数组');
  if (!value.length) throw new Error('参数 nodeIds 不能为空');
  if (value.length > MOST_NODES) throw new Error(`参数 nodeIds 数量不能超过 ${MOST_NODES}`);
  const ids = new Set(value.map(Number).filter((id) => Number.isSafeInteger(id) && id > 0));
  if (!ids.size) throw new Error('参数 nodeIds 中没有有效的节点 ID');
  return [...ids];
}

async function deploy(
  nodeIds: number[],
  config: L2Config,
  signal: AbortSignal,
  onProgress: OnProgress,
  addLog: AddLog,
): Promise<string> {
  const total = nodeIds.length;
  const failures: string[] = [];
  let done = 0;

  onProgress(0, `准备下发 ${total} 个节点...`);
  addLog(`开始批量下发，共 ${total} 个节点`);
  for (const nodeId of nodeIds) {
    if (signal.aborted) break;
    const label = `[${done + 1}/${total}] 节点 ${nodeId}`;
    try {
      const mode = await linkNode(nodeId, config);
      addLog(`${label} (${mode}) ✓ 成功`);
    } catch (error) {
      const reason = textOf(error, '下发失败');
      addLog(`${label} ✗ ${reason}`);
      failures.push(`${nodeId}(${reason})`);
    }
    done++;
    if (!signal.aborted) onProgress(Math.round((done / total) * 100), `${label} 处理完成`);
  }

  if (signal.aborted) addLog(`用户取消，已处理 ${done}/${total}`);
  addLog('──── 汇总 ────');
  const summary = `成功 ${done - failures.length} 个，失败 ${failures.length} 个（共 ${total}）`;
  addLog(summary);
  if (failures.length) addLog(`失败节点: ${failures.join(', ')}`);
  if (done < total) addLog(`未处理 ${total - done} 个（用户取消）`);
  if (failures.length === total) throw new Error(summary);
  return summary;
}

/** Tells nodes, one after the other, to report to the L2 master; returns the task's id. */
export function batchDeployConfig(value: unknown): string {
  const nodeIds = normalizeNodeIds(membersOf(value).nodeIds);
  const config = getL2Config();
  if (!config) throw new Error('未配置 L2 主控，请先在设置中配置');
  const running = taskManager
    .getTasks()
    .find(({ type, status }) => type === TASK_TYPE && (status === 'pending' || status === 'running'));
  if (running) throw new Error(`已有批量下发任务进行中（${running.id.slice(0, 8)}），请等待完成后再试`);
  return startTask({
    name: `批量下发 L2 配置（${nodeIds.length} 个节点）`,
    type: TASK_TYPE,
    data: { nodeIds, total: nodeIds.length },
    job: (_taskId, signal, onProgress, addLog) => deploy(nodeIds, config, signal!, onProgress, addLog),
    logTitle: 'L2批量下发',
    logPrefix: '任务异常: ',
  });
}
