/*
 * Reads the cluster monitor's figures from the L2 master. Single records go through `readRecord`
 * and paged lists through `readPage`; both fetch the whole reply, because they need the message or
 * the total that stands beside the data. The exported readers add only the place and the type of
 * what comes back.
 */
import { httpStatus, l2, type AgentReply } from '@/lib/agent';
import { path } from '@/lib/path';

/** The L2 master decides how long a page is. */
export const PAGE_SIZE = 20;

/**
 * Any figure may be missing, so whoever shows one must choose what stands for it.
 */
export interface ClusterSummary {
  online_nodes?: number;
  offline_nodes?: number;
  cpu_avg?: number;
  memory_avg?: number;
  disk_avg?: number;
  probe_failed_total?: number;
}

interface Presence {
  online: boolean;
  last_seen?: string;
}

export interface ClusterNode extends Presence {
  node_id: string;
  monitor?: {
    cpu_usage?: number;
    memory_usage?: number;
    disk_usage?: number;
    upload_mbps?: number;
    download_mbps?: number;
  } | null;
}

export interface ClusterNodeDetail extends Presence {
  device?: { cpu_model?: string; cores?: number; memory_size_mb?: number; disk_size_mb?: number } | null;
  /** In GB. */
  monthly_traffic?: { month?: string; upload?: number; download?: number } | null;
  probe?: { total: number; success: number; failed: number } | null;
}

export interface ClusterProbeTask {
  node_id: string;
  name: string;
  type: string;
  last_status?: string;
  last_latency?: number;
  fail_count: number;
  last_run_at?: string;
  last_message?: string;
}

export interface ServerPage<Row> {
  rows: Row[];
  total: number;
}

/**
 * Shared by both readers, so that a refusal is worded from its HTTP status in either case.
 */
const options = { refused: httpStatus };

/**
 * A reply without data is a failure here, even though the request went through: it throws the
 * reply's message or, without one, the text for status 200.
 */
async function readRecord<Data>(place: string): Promise<Data> {
  const { data, message } = await l2().reply<AgentReply<Data>>('GET', place, options);
  if (!data) throw new Error(message || httpStatus(200));
  return data;
}

/**
 * A list without data is an empty page, not a failure, and a missing total counts as 0.
 */
async function readPage<Row>(place: string): Promise<ServerPage<Row>> {
  const { data, total } = await l2().reply<AgentReply<Row[]> & { total?: number }>('GET', place, options);
  return { rows: data ?? [], total: total ?? 0 };
}

export const readSummary = () => readRecord<ClusterSummary>('/node/summary');

export const readNodeDetail = (nodeId: string) => readRecord<ClusterNodeDetail>(path`/node/${nodeId}`);

export const listNodes = (page: number) => readPage<ClusterNode>(path`/node/list?page=${page}`);

/** An empty status lists all. */
export const listProbeTasks = (page: number, status: '' | 'failed') =>
  readPage<ClusterProbeTask>(path`/probe/tasks?page=${page}` + (status && path`&status=${status}`));
