import { agent, BAD_GATEWAY, replyBehind, type AgentReply } from '@/lib/agent';
import { cleanIpcError } from '@/lib/feedback';

const FETCH_TIMEOUT = 15_000;

/** What part of the last days is shown. */
export interface Period {
  /** Days before today. */
  dayOffset: number;
  granularity: 'hour' | 'minute';
  /** Counts only where minutes are shown. */
  hour: number;
}

export interface MonitorPoint {
  /** Milliseconds since 1970, or a text that names a date and time. */
  timestamp: number | string;
  /** Percent, as are memory and disk. */
  cpu_usage: number;
  memory_usage: number;
  disk_usage: number;
  /** Megabits a second. */
  upload_mbps: number;
  download_mbps: number;
}

export interface PercentSummary {
  avg: number;
  min: number;
  max: number;
  peakTime?: string;
  stdDev?: number;
}

/** Megabits a second. */
export interface SpeedSummary {
  avg: number;
  max: number;
  peakTime?: string;
}

export interface MonitorSummary {
  cpu?: PercentSummary;
  memory?: PercentSummary;
  disk?: PercentSummary;
  upload?: SpeedSummary;
  download?: SpeedSummary;
}

/** The fields stand beside `success`. Sizes are in megabytes. */
export interface MonitorReply extends AgentReply {
  /** 2 is the present form; an agent of any other ignores the granularity and sums nothing up. */
  api_version?: number;
  monthly_traffic?: { upload?: number; download?: number };
  device_info?: { CPUModel?: string; Cores?: number; MemorySizeMB?: number; DiskSizeMB?: number };
  points?: MonitorPoint[];
  /** What older agents call the points. */
  monitor_data?: MonitorPoint[];
  summary?: MonitorSummary;
}

export async function fetchMonitorData(
  nodeId: string,
  { dayOffset, granularity, hour }: Period,
): Promise<MonitorReply> {
  const query = new URLSearchParams({ day_offset: String(dayOffset), granularity });
  if (granularity === 'minute') query.set('hour', String(hour));
  try {
    const node = agent(nodeId, (status) => status !== BAD_GATEWAY);
    return await node.reply<MonitorReply>('GET', `/monitor?${query}`, {
      timeout: FETCH_TIMEOUT,
      legacy: '当前被控版本较低，暂不支持资源监控。请先升级被控程序后再试',
    });
  } catch (failure) {
    const text =
      replyBehind(failure)?.status === BAD_GATEWAY
        ? '被控连接失败，请稍后重试'
        : `获取监控数据失败: ${cleanIpcError(failure, '请求失败')}`;
    throw new Error(text, { cause: failure });
  }
}
