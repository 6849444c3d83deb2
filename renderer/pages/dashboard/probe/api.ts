/*
 * Asks a node's agent for the probe tasks to choose from and for the measurements of one task.
 * Each request has its own time limit and its own failure texts, and either may yield null instead
 * of data.
 */
import type { ProbeTaskRecord } from '@/features/probes/types';
import { agent, anyStatus } from '@/lib/agent';
import { path } from '@/lib/path';

export type ProbeTaskOption = Pick<ProbeTaskRecord, 'id' | 'name' | 'type'>;

export interface MetricsQuery {
  nodeId: string;
  taskId: ProbeTaskOption['id'];
  range: string;
}

export interface ProbeSummary {
  /** Percent. */
  uptime?: number;
  /** Milliseconds. */
  latency?: { avg?: number; min?: number; max?: number; p95?: number };
  /** Runs, as are `failed` and `total`. */
  success?: number;
  failed?: number;
  total?: number;
}

/** The runs of one period. */
export interface ProbePoint {
  time: string;
  /**
   * May be null; the chart takes it over as it is.
   */
  latency_avg: number | null;
  /**
   * Above 0, it gives the period's point the failure colour.
   */
  failed: number;
}

/**
 * Either half may be absent, so a reader must cope with figures without points and the reverse.
 */
export interface ProbeMetrics {
  summary?: ProbeSummary;
  series?: ProbePoint[];
}

export const listTaskOptions = (nodeId: string) =>
  agent(nodeId, anyStatus).get<ProbeTaskOption[] | null>('/probe/tasks?option=dropdown', {
    timeout: 10_000,
    refused: '获取任务列表失败',
    badGateway: '被控连接失败',
  });

export const readMetrics = ({ nodeId, taskId, range }: MetricsQuery) =>
  agent(nodeId, anyStatus).get<ProbeMetrics | null>(path`/probe/tasks/${taskId}/metrics?range=${range}`, {
    timeout: 15_000,
    failed: '请求超时或失败',
    refused: '获取数据失败',
  });
