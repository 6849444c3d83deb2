/*
 * Keeps the probe records in one remote and gives each kind of row action its own request. A
 * toggle or a line change patches its row once the request has succeeded, while a deletion is
 * handed the reload of the whole list. A line change also goes through a map of asked lines that
 * `lineOf` consults before the record, and its success starts a delayed reload.
 */
import { useTimeoutFn } from '@vueuse/core';
import { reactive } from 'vue';
import { useAction } from '@/composables/useAction';
import { useRemote } from '@/composables/useRemote';
import { useRowChange } from '@/composables/useRowChange';
import { replyBehind } from '@/lib/agent';
import { toast } from '@/lib/feedback';
import { isLegacyAgentResponse } from '@/lib/useAgentCompat';
import {
  deleteRecord,
  listRecords,
  setRecordEnabled,
  setRecordLine,
  type DnsSwitchRecord,
  type Line,
} from './api';
import { CYCLE_DELAY } from './rules';

/** The probe records with the actions of their rows. */
export function useRecords() {
  const records = useRemote(listRecords, { clearOnFailure: true, onFailure: toast.error });
  const key = ({ id }: DnsSwitchRecord) => id;
  const changeRow = useRowChange(records, key);

  async function toggle(record: DnsSwitchRecord, enabled: boolean) {
    // A rejected request skips the patch below, so the row keeps its former state.
    await setRecordEnabled(record, enabled);
    changeRow(record, { enabled });
  }

  /** Shown at once, and dropped when the request has ended either way. */
  const askedLines = reactive(new Map<DnsSwitchRecord['id'], Line>());
  // Only a successful line change starts this timer. Another success within the delay starts the
  // count again, so two quick changes end in one reload.
  const afterCycle = useTimeoutFn(records.load, CYCLE_DELAY, { immediate: false });
  async function changeLine(record: DnsSwitchRecord, line: Line) {
    askedLines.set(record.id, line);
    try {
      // The row takes the line that the request returned, which may differ from the one asked.
      changeRow(record, { line: await setRecordLine(record, line) });
      toast.success(line === 'overseas' ? '已设为境外线路（仅服务海外用户）' : '已设为默认线路');
      afterCycle.start();
    } catch (failure) {
      // A legacy reply ends the action with a warning; any other failure goes on to `useAction`.
      if (!isLegacyAgentResponse(replyBehind(failure))) throw failure;
      toast.warning((failure as Error).message);
    } finally {
      askedLines.delete(record.id);
    }
  }

  return {
    records,
    switching: useAction(toggle, { key, failed: '切换失败' }),
    // An empty stored line also reads as 'default', hence `||` for it.
    lineOf: ({ id, line }: DnsSwitchRecord) => askedLines.get(id) ?? (line || 'default'),
    lineChange: useAction(changeLine, { key, failed: '设置失败' }),
    deletion: useAction(deleteRecord, {
      key,
      confirm: ({ ip_address }) => ({
        text: `确定删除 ${ip_address} 的探测记录吗？若其解析已添加，将一并尝试移除。`,
        title: '删除确认',
        danger: true,
      }),
      success: '删除成功',
      failed: '删除失败',
      reload: records.load,
    }),
  };
}
