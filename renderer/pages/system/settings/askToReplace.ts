import type { SyncBusy, SyncFetched, SyncOvertaken, SyncUploaded } from '@bridge/sync';
import { confirmed } from '@/lib/feedback';

type Reply = SyncUploaded | SyncBusy | SyncOvertaken | SyncFetched;

/** Uploads over later data in the storage, once the operator agrees; any other reply stays as it is. */
export async function askToReplace(reply: Reply): Promise<Reply> {
  if (reply.result !== 'newer_remote') return reply;
  const agreed = await confirmed(
    `云端数据（seq=${reply.seq}）比本机新：可能有另一台主端，或本机数据恢复自旧备份。继续上传将以本机数据覆盖云端和所有副本端，之后新增的节点会丢失。`,
    { title: '覆盖云端数据', confirm: '覆盖并上传', danger: true },
  );
  return agreed ? askToReplace(await api.syncTriggerNow({ replace: reply.seq })) : reply;
}
