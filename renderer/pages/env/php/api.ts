import { replyBehind } from '@/lib/agent';
import { readRecord, request, startTask } from '../api';
import type { Environment } from '../types';
import { AgentBusyError } from '../useEnvTask';

const TIMEOUT = 15_000;
const BUSY = 409;
const LOAD_FAILED = '加载失败';

export interface PhpStatus {
  running?: boolean;
  phpVersion?: string;
  message?: string;
  extensions?: string[] | null;
  /** Values of php.ini. */
  phpConfig?: Record<string, string | undefined> | null;
}

/** Who owns the web root, and whom Apache runs as. */
export interface PhpPermissions {
  needsFix: boolean;
  workerUser: string;
  workerGroup: string;
  currentOwner: string;
  currentGroup: string;
}

export interface PhpPerformanceConfig {
  presetId: string;
  displayErrors: boolean;
  timezone: string;
}

/** By the key of the parameter. */
type ParamValues = Record<string, string | number | null | undefined>;

export interface PhpPerformancePreset {
  id: string;
  name: string;
  hint?: string;
  values?: ParamValues | null;
}

export interface PhpPresetParam {
  key: string;
  name: string;
  unit?: string;
}

export interface PhpPresetsReply {
  presets?: PhpPerformancePreset[] | null;
  params?: PhpPresetParam[] | null;
  /** Empty when the running values match no preset. */
  currentPresetId?: string;
  /** Empty while the container is stopped. */
  currentValues?: ParamValues | null;
}

export interface PhpExtensionsConfig {
  disabled: string[];
  customSo: string[];
}

export interface PhpSiteConfig {
  /** Relative to the web root. */
  documentRoot: string;
  rewrite: boolean;
}

export interface PhpSiteStatus {
  rewriteEnabled?: boolean;
  /** Absolute. */
  documentRoot?: string;
  allowOverride?: string;
}

/** The agent's configuration documents, each with the path that tells what the container really runs with. */
const DOCUMENTS = {
  php: { schemaVersion: 2, statePath: 'presets' },
  extensions: { schemaVersion: 1, statePath: 'status' },
  site: { schemaVersion: 1, statePath: 'site/status' },
};
export type DocumentName = keyof typeof DOCUMENTS;

interface Sending {
  failed: string;
  /** Takes the place of `failed` when a reply came. */
  refused?: string;
  body?: object;
}

/** The agent runs one task at a time. */
async function startPhpTask(env: Environment, subpath: string, { failed, refused = failed, body }: Sending) {
  try {
    return await startTask(env, subpath, {
      body,
      failed,
      refused: (status) => (status === BUSY ? '已有任务进行中，请等待完成' : refused),
    });
  } catch (failure) {
    if (replyBehind(failure)?.status !== BUSY) throw failure;
    throw new AgentBusyError((failure as Error).message, { cause: failure });
  }
}

export const readPhpStatus = (env: Environment) =>
  readRecord<PhpStatus>(env, 'status', { timeout: TIMEOUT, failed: '获取 PHP 状态失败' });

export async function readPermissions(env: Environment) {
  const failed = '获取权限信息失败';
  try {
    return await readRecord<PhpPermissions>(env, 'permissions', { timeout: TIMEOUT, failed });
  } catch (failure) {
    throw replyBehind(failure) ? failure : new Error(failed, { cause: failure });
  }
}

export const fixPermissions = (env: Environment) =>
  startPhpTask(env, 'permissions/fix', { failed: '修复失败' });

export const installExtensions = (env: Environment, extensions: string[]) =>
  startPhpTask(env, 'extensions/install', { body: { extensions }, failed: '安装失败' });

export const readDocument = <Config>(env: Environment, name: DocumentName) =>
  readRecord<Partial<Config>>(env, `config/${name}`, {
    timeout: TIMEOUT,
    failed: LOAD_FAILED,
    refused: '读取配置失败',
  });

/** Fails only when no reply came: a document can be edited without the running state. */
export async function readRunningState<State>(
  env: Environment,
  name: DocumentName,
): Promise<{ state?: State; refusal?: string }> {
  try {
    const options = { timeout: TIMEOUT, failed: LOAD_FAILED };
    const state = await request<State>(env, 'GET', DOCUMENTS[name].statePath, options);
    return state ? { state } : { refusal: LOAD_FAILED };
  } catch (failure) {
    if (!replyBehind(failure)) throw failure;
    return { refusal: (failure as Error).message };
  }
}

/** Changes nothing in the running container. */
export const saveDocument = (env: Environment, name: DocumentName, config: object, texts: Sending) =>
  request(env, 'PUT', `config/${name}`, {
    body: { schemaVersion: DOCUMENTS[name].schemaVersion, ...config },
    timeout: TIMEOUT,
    ...texts,
  });

export const applyDocument = (env: Environment, name: DocumentName) =>
  startPhpTask(env, `apply/${name}`, { failed: '操作失败', refused: '生效失败' });
