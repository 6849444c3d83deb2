import { agent, type RequestOptions } from '@/lib/agent';

/** A node has one Redis, under the name that the app store gives it. */
export const CONTAINER_NAME = 'redis';
export const CONTAINER_PORT = '6379';

/** The agent sends a number or its decimal text. */
export type Count = number | string;

export interface RedisHealth {
  containerExists: boolean;
  running: boolean;
  reachable: boolean;
  /** The server's configuration demands a password. */
  authRequired: boolean;
  /** The running server accepts the password that the agent holds. */
  authValid: boolean;
}

export interface RedisInfo {
  version?: string;
  connectedClients?: Count;
  usedMemoryHuman?: string;
  usedMemoryPeakHuman?: string;
  keyspaceHits?: Count;
  keyspaceMisses?: Count;
  uptimeInDays?: Count;
}

export interface RedisConfig {
  /** The snapshot rule; empty when snapshots are off. */
  save?: string;
  appendonly?: string;
  appendfsync?: string;
  /** Bytes; 0 when unlimited. */
  maxmemory?: Count;
  maxmemoryPolicy?: string;
}

export interface RedisStatusReport {
  status?: RedisHealth | null;
  info?: RedisInfo | null;
  config?: RedisConfig | null;
  password?: string;
}

/** By the server's own names, which for the policy is not the report's. */
export type RedisConfigChanges = Partial<
  Record<'save' | 'appendonly' | 'appendfsync' | 'maxmemory' | 'maxmemory-policy', string>
>;

/** What the agent has to say about a change. */
type Note = { message?: string };

const post = <Data>(nodeId: string, operation: string, { body, ...options }: RequestOptions) =>
  agent(nodeId).post<Data | null | undefined>(`/dbmanage/redis/${CONTAINER_NAME}/${operation}`, body, {
    timeout: 10_000,
    ...options,
  });

export const readRedisStatus = (nodeId: string) =>
  post<RedisStatusReport>(nodeId, 'status', { refused: '获取状态失败' });

export const flushRedis = (nodeId: string) => post(nodeId, 'flush', { refused: '操作失败' });

/** An empty password removes it. Either takes effect when the container restarts. */
export const setRedisPassword = (nodeId: string, newPassword: string) =>
  post<Note>(nodeId, 'password', {
    body: { newPassword },
    timeout: 15_000,
    refused: '操作失败',
    failed: newPassword ? '密码设置失败' : '取消密码失败',
  });

export const changeRedisConfig = (nodeId: string, changes: RedisConfigChanges) =>
  post<Note>(nodeId, 'config', { body: changes, refused: '保存失败' });
