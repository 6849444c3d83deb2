import type { KeyValue } from '@/features/containers/keyValue';
import { agent, type RequestOptions } from '@/lib/agent';
import { path } from '@/lib/path';
import { isLegacyAgentResponse } from '@/lib/useAgentCompat';
import type { Environment } from './types';

const TIMEOUT = 10_000;
const TASK_TIMEOUT = 15_000;

export interface RuntimeStatus {
  running?: boolean;
  mode?: string;
  image?: string;
  message?: string;
  pythonVersion?: string;
}

export interface RuntimeVariables {
  /** What the managed start sets. */
  envVars?: KeyValue[] | null;
  /** What the container was created with, each KEY=VALUE. */
  containerEnv?: string[] | null;
}

export interface RuntimeConfig extends RuntimeVariables {
  startCmd?: string;
  /** Those of package.json. */
  scripts?: Record<string, string> | null;
  buildCmd?: string;
  hasGoMod?: boolean;
  binaryExists?: boolean;
}

type Options = RequestOptions & { failed: string };

const pathOf = ({ kind, containerName }: Environment, subpath: string) =>
  path`/${kind.id}/${containerName}/` + subpath;

/** A request to `/<kind>/<container>/<subpath>`; returns the reply's data. */
export async function request<Data>(env: Environment, method: string, subpath: string, options: Options) {
  const defaults = { timeout: TIMEOUT, legacy: env.kind.legacy };
  const reply = await agent(env.nodeId).reply(method, pathOf(env, subpath), { ...defaults, ...options });
  return reply.data as Data | null | undefined;
}

/** A success without data fails too: an empty form in its place could be saved over the real settings. */
export async function readRecord<Data>(env: Environment, subpath: string, options: Options): Promise<Data> {
  const record = await request<Data>(env, 'GET', subpath, options);
  if (!record) throw new Error(typeof options.refused === 'string' ? options.refused : options.failed);
  return record;
}

/** Returns the id of the node's task, if the node named one. */
export async function startTask(env: Environment, subpath: string, options: Options) {
  const data = await request<{ taskId?: string }>(env, 'POST', subpath, {
    timeout: TASK_TIMEOUT,
    ...options,
  });
  return data?.taskId;
}

/** Fails only when no reply came. */
export const isAgentTooOld = async (env: Environment) =>
  isLegacyAgentResponse(await agent(env.nodeId).raw('GET', pathOf(env, 'status'), { timeout: TIMEOUT }));

export const readStatus = <Status = RuntimeStatus>(env: Environment) =>
  readRecord<Status>(env, 'status', { failed: '获取状态失败' });

export const initialise = (env: Environment) => startTask(env, 'init', { failed: '初始化失败' });

export const restart = (env: Environment) =>
  request(env, 'POST', 'restart', { timeout: 90_000, failed: '重启失败' });

export const readConfig = <Config = RuntimeConfig>(env: Environment, failed = '获取配置失败') =>
  readRecord<Config>(env, 'config', { failed });

/** The agent may reply with the command as it has stored it. */
export const saveStartCommand = (env: Environment, cmd: string) =>
  request<{ message?: string; cmd?: string }>(env, 'PUT', 'start-cmd', { body: { cmd }, failed: '保存失败' });

export const saveBuildCommand = (env: Environment, cmd: string) =>
  request(env, 'PUT', 'build-cmd', { body: { cmd }, failed: '保存失败' });

export function saveVariables(env: Environment, rows: KeyValue[]) {
  const named = rows.map(({ key, value }) => ({ key: key.trim(), value })).filter(({ key }) => key);
  return request(env, 'PUT', 'env', { body: { env: named }, failed: '保存失败' });
}
