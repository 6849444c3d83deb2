/*
 * Asks a node's agent for its Caddy log report and for the log files a report can be made from. A
 * report passes through `completeAnalysis`, so callers get zeros and empty lists in place of gaps,
 * and undefined when the reply is empty. The file list reads the raw reply instead, because it has
 * to tell a bad gateway, which throws, from a refusal, which gives an empty list.
 */
import { agent, anyStatus, BAD_GATEWAY, type AgentReply } from '@/lib/agent';
import { completeAnalysis, type CaddyLogAnalysis, type SentAnalysis } from './report';

export const DEFAULT_FILE = 'access.log';

export interface ReportQuery {
  nodeId: string;
  file: string;
  /** Empty for all sites. */
  domain: string;
  /** Empty to leave the choice to the agent. */
  day: string;
  granularity: 'hour' | 'minute';
  /** Counts only where minutes are shown. */
  hour: number;
}

export async function fetchAnalysis(query: ReportQuery): Promise<CaddyLogAnalysis | undefined> {
  const { nodeId, file, day, domain, granularity, hour } = query;
  // Spreading an empty string adds no key, so an empty day or domain stays out of the query. Hour
  // 0 is still sent with minutes, as the condition looks at the granularity alone.
  const search = new URLSearchParams({
    file: file || DEFAULT_FILE,
    ...(day && { day }),
    ...(domain && { domain }),
    granularity,
    ...(granularity === 'minute' && { hour: String(hour) }),
  });
  const sent = await agent(nodeId, anyStatus).get<SentAnalysis | null>(`/caddy/log/analysis?${search}`, {
    timeout: 30_000,
    failed: '请求超时或失败',
    refused: '获取数据失败',
    badGateway: '被控连接失败，请稍后重试',
  });
  return sent ? completeAnalysis(sent) : undefined;
}

const FILES_FAILED = '获取文件列表失败: ';

/** An agent that refuses has no files to offer, which is no failure. */
export async function listLogFiles(nodeId: string): Promise<string[]> {
  const { status, body } = await agent(nodeId).raw('GET', '/caddy/log/files', {
    timeout: 10_000,
    noReplyPrefix: FILES_FAILED,
  });
  if (status === BAD_GATEWAY) throw new Error('被控连接失败，请检查节点是否在线');
  // A string is no reply object, so it is reported with its status before the cast below.
  if (typeof body === 'string') throw new Error(`${FILES_FAILED}HTTP ${status}`);
  const reply = body as AgentReply<{ name: string }[]> | null;
  return reply?.success === true && Array.isArray(reply.data) ? reply.data.map(({ name }) => name) : [];
}
