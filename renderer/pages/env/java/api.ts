import { readConfig, request, startTask, type RuntimeStatus, type RuntimeVariables } from '../api';
import type { Environment } from '../types';

export const DEFAULT_TIMEZONE = 'Asia/Shanghai';

export interface JavaStatus extends RuntimeStatus {
  /** "missing", "invalid", "pendingApply" or "ready". */
  deployState?: string;
  appJarSize?: number;
  exitCode?: number;
  oomKilled?: boolean;
}

export interface JvmSettings {
  /** The largest heap, as a share of the container's memory limit. */
  memPercent: number;
  timezone: string;
  extraOpts: string;
}

export interface JavaConfig extends RuntimeVariables, Partial<JvmSettings> {
  appJarExists?: boolean;
  appJarSize?: number;
  appJarModTime?: string;
  /** app.jar is newer than what the running process uses. */
  appJarPendingApply?: boolean;
}

export type Diagnostic = 'jstack' | 'jmap';

export const readJavaConfig = (env: Environment) => readConfig<JavaConfig>(env);

export const saveJvm = (env: Environment, { memPercent, timezone, extraOpts }: JvmSettings) =>
  request(env, 'PUT', 'jvm', {
    body: { memPercent, timezone: timezone.trim() || DEFAULT_TIMEZONE, extraOpts: extraOpts.trim() },
    failed: '保存失败',
  });

/** Checks app.jar and the JVM's settings, then restarts the container. */
export const apply = (env: Environment) => startTask(env, 'apply', { failed: '操作失败' });

export async function runDiagnostic(env: Environment, diagnostic: Diagnostic): Promise<string> {
  const data = await request<{ output?: string }>(env, 'GET', diagnostic, {
    timeout: 130_000,
    failed: '诊断失败',
  });
  return data?.output ?? '';
}
