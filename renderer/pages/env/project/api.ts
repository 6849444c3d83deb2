/*
 * Reads and changes a project's packages, mirror and Go module through the agent. The kind's
 * options supply the paths and field names for packages and mirrors, so one function serves
 * several tools, while freezing and the Go calls have fixed subpaths. Longer work goes through
 * startTask, the rest through a single request.
 */
import { readRecord, request, startTask } from '../api';
import type { Mirror, PackagePaths } from '../tabOptions';
import type { Environment } from '../types';

export interface MirrorPreset {
  id: string;
  name: string;
  url: string;
}

export interface Package {
  name: string;
  version: string;
  dev?: boolean;
}

export interface PackageList {
  packages?: Package[] | null;
  hasPackageJson?: boolean;
  hasRequirements?: boolean;
  /** The lines of requirements.txt. */
  requirements?: string[] | null;
}

/**
 * The presets sit under a key that differs by mirror, registries for npm; null or a missing list
 * becomes an empty one.
 */
export async function readMirror(env: Environment, { subpath, listKey }: Mirror) {
  const record = await readRecord<Record<string, unknown>>(env, subpath, { failed: '获取镜像源失败' });
  return {
    current: record.current as string | undefined,
    presets: (record[listKey] ?? []) as MirrorPreset[],
  };
}

/**
 * With npm's bodyKey the body is { registry: address }. Without a saveTimeout the spread adds
 * nothing, and request keeps its own timeout.
 */
export const saveMirror = (env: Environment, { subpath, bodyKey, saveTimeout }: Mirror, address: string) =>
  request(env, 'PUT', subpath, {
    body: { [bodyKey]: address },
    failed: '保存失败',
    ...(saveTimeout && { timeout: saveTimeout }),
  });

export const readPackages = (env: Environment, paths: PackagePaths) =>
  readRecord<PackageList>(env, paths.list, { failed: '获取依赖列表失败' });

export const initProject = (env: Environment, paths: PackagePaths) =>
  startTask(env, paths.init, { failed: '初始化失败' });

/** No packages means all that the project lists. */
export const installPackages = (env: Environment, paths: PackagePaths, packages: string[], dev?: boolean) =>
  startTask(env, paths.install, { body: { packages, dev }, failed: '安装失败' });

export const uninstallPackage = (env: Environment, paths: PackagePaths, name: string) =>
  startTask(env, paths.uninstall, { body: { packages: [name] }, failed: '卸载失败' });

/**
 * Uses the same path as initProject, but as a plain request that starts no task.
 */
export const createRequirements = (env: Environment, paths: PackagePaths) =>
  request(env, 'POST', paths.init, { timeout: 15_000, failed: '创建失败' });

export const freezeRequirements = (env: Environment) =>
  startTask(env, 'pip/freeze', { failed: '更新清单失败' });

export const initModule = (env: Environment, module: string) =>
  startTask(env, 'mod/init', { body: { module }, failed: '初始化失败' });

export const tidyModule = (env: Environment) => startTask(env, 'mod/tidy', { failed: 'go mod tidy 失败' });

export const buildProject = (env: Environment) => startTask(env, 'build', { failed: '编译失败' });
