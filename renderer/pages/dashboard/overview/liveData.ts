import { hourMinute } from '@/lib/times';

/** What a node's agent answers about the moment. */
export interface Snapshot {
  /** 1 knows neither disk nor network, from 3 on the agent tells whether it could measure at all. */
  api_version?: number;
  cpu?: number;
  memory?: number;
  disk?: number;
  /** Megabytes a second, whatever the name says; the history counts in megabits. */
  upload_mbps?: number;
  download_mbps?: number;
  collect_ok?: boolean;
  /** Seconds since 1970; 0 when nothing was ever measured. */
  collected_at?: number;
}

export interface NodeLiveData {
  online: boolean;
  /** Why the node is not online; empty before it was first asked. */
  problem: string;
  cpu: number;
  memory: number;
  /** Null where the agent is too old to know. */
  disk: number | null;
  uploadMbps: number | null;
  downloadMbps: number | null;
  legacy: boolean;
  /** Null where the agent doesn't tell. */
  collectOk: boolean | null;
  collectedAt: number;
}

export const NO_LIVE_DATA: NodeLiveData = {
  online: false,
  problem: '',
  cpu: 0,
  memory: 0,
  disk: null,
  uploadMbps: null,
  downloadMbps: null,
  legacy: false,
  collectOk: null,
  collectedAt: 0,
};

const amount = (value: unknown) => Number(value) || 0;
const percent = (value: unknown) => Math.round(amount(value));

export function liveDataOf(snapshot: Snapshot): NodeLiveData {
  const version = snapshot.api_version || 1;
  const live = {
    ...NO_LIVE_DATA,
    online: true,
    cpu: percent(snapshot.cpu),
    memory: percent(snapshot.memory),
  };
  if (version < 2) return { ...live, legacy: true };
  return {
    ...live,
    disk: percent(snapshot.disk),
    uploadMbps: amount(snapshot.upload_mbps),
    downloadMbps: amount(snapshot.download_mbps),
    ...(version > 2 && {
      collectOk: Boolean(snapshot.collect_ok),
      collectedAt: amount(snapshot.collected_at),
    }),
  };
}

export const fmtSpeed = (megabytes: number | null) => `${(megabytes ?? 0).toFixed(2)} MB/s`;

/** The colours of a traffic light, as the rings of the whole console have them. */
export function ringColor(online: boolean, value: number): string {
  if (!online) return '#c0c4cc';
  if (value >= 80) return '#f56c6c';
  return value >= 60 ? '#e6a23c' : '#67c238';
}

/** Says how old the figures are that an agent still shows while it cannot measure. */
export function collectTooltip(collectedAt: number, now = Date.now()): string {
  if (!collectedAt) return '采集持续失败，从未成功采集过';
  const minutes = Math.max(1, Math.round((now - collectedAt * 1000) / 60_000));
  const age = minutes < 60 ? `${minutes} 分钟前` : `${Math.floor(minutes / 60)} 小时前`;
  return `采集异常，最后成功采集：${hourMinute(collectedAt * 1000)}（${age}），当前数值为最后已知数据`;
}
