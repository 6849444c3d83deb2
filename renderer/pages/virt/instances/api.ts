/*
 * Wraps the agent's requests for a node's instances, their snapshots, the cached images and the
 * backup files. Names go into the URL through the path tag, and the requests that pass SUBMIT
 * share one failure text. The list functions return an array even when the reply holds no list, so
 * callers can loop without a check. listFiles goes further and swallows a failed request as well,
 * while listSnapshots and listImages let the failure through to the caller.
 */
import { failingAs, LONG_TIMEOUT, TIMEOUT, type TaskRef } from '@/features/virt/api';
import type { InstanceRef } from '@/features/virt/types';
import { agent } from '@/lib/agent';
import { path } from '@/lib/path';

const IMAGE_DELETE_TIMEOUT = 120_000;
const SUBMIT = failingAs('提交失败');

export type StateAction = 'start' | 'stop' | 'restart';

/** With `force` the instance is cut off; without, it is asked to shut down. */
export const changeState = ({ nodeId, name }: InstanceRef, action: StateAction, force: boolean) =>
  agent(nodeId).put<TaskRef>(path`/virt/instances/${name}/state`, { action, force }, SUBMIT);

/**
 * Without force the query is left out altogether; no force=0 is sent.
 */
export const deleteInstance = ({ nodeId, name }: InstanceRef, force: boolean) =>
  agent(nodeId).delete<TaskRef>(path`/virt/instances/${name}` + (force ? '?force=1' : ''), SUBMIT);

/**
 * Only the name is certain, and it is what restoring and deleting address. A display needs a
 * fallback for the time and the size.
 */
export interface Snapshot {
  name: string;
  created_at?: string;
  size_bytes?: number;
}

export async function listSnapshots({ nodeId, name }: InstanceRef): Promise<Snapshot[]> {
  const data = await agent(nodeId).get<{ snapshots?: Snapshot[] } | null>(
    path`/virt/instances/${name}/snapshots`,
    failingAs('获取快照列表失败'),
  );
  // A null reply and a reply without the field both end here as an empty list.
  return data?.snapshots ?? [];
}

/** The agent names a snapshot that has no name. */
export const createSnapshot = ({ nodeId, name }: InstanceRef, snapshot: string) =>
  agent(nodeId).post<TaskRef>(
    path`/virt/instances/${name}/snapshots`,
    snapshot ? { name: snapshot } : {},
    SUBMIT,
  );

export const restoreSnapshot = ({ nodeId, name }: InstanceRef, snapshot: string) =>
  agent(nodeId).post<TaskRef>(path`/virt/instances/${name}/snapshots/${snapshot}/restore`, undefined, SUBMIT);

export const deleteSnapshot = ({ nodeId, name }: InstanceRef, snapshot: string) =>
  agent(nodeId).delete<TaskRef>(path`/virt/instances/${name}/snapshots/${snapshot}`, SUBMIT);

/**
 * Any field may be missing, so a display needs a fallback for each. The fingerprint is what
 * deleteImage puts into the URL.
 */
export interface VirtCachedImage {
  fingerprint?: string;
  os?: string;
  release?: string;
  variant?: string;
  description?: string;
  type?: string;
  architecture?: string;
  size_bytes?: number;
  uploaded_at?: string;
}

export async function listImages(nodeId: string): Promise<VirtCachedImage[]> {
  const data = await agent(nodeId).get<{ images?: VirtCachedImage[] } | null>(
    '/virt/images',
    failingAs('获取镜像缓存失败'),
  );
  return data?.images ?? [];
}

export const deleteImage = (nodeId: string, { fingerprint = '' }: VirtCachedImage) =>
  agent(nodeId).delete(path`/virt/images/${fingerprint}`, failingAs('删除失败', IMAGE_DELETE_TIMEOUT));

export const EXPORT_FOLDER = 'virt-export';
export const ISO_FOLDER = 'virt-iso';

export interface VirtFile {
  name: string;
  type?: string;
  sizeBytes?: number;
  modified?: string;
}

/** By name, descending. A failure is an empty list, since the folder may not exist yet. */
export async function listFiles(nodeId: string, folder: string): Promise<VirtFile[]> {
  const entries = await agent(nodeId)
    .get<VirtFile[]>(path`/file-list?path=${folder}`, { timeout: TIMEOUT })
    .catch(() => []);
  // A reply that is no array counts as empty too. Entries of either folder type are dropped, while
  // one without a type stays. For a = web-1 and b = web-2 the comparator returns 1, which puts
  // web-2 first; among stamped exports of one instance, the latest therefore leads.
  return (Array.isArray(entries) ? entries : [])
    .filter(({ type }) => type !== 'directory' && type !== 'folder')
    .sort((a, b) => (a.name < b.name ? 1 : -1));
}

/** The agent derives an empty name from the file's. */
export const importBackup = (nodeId: string, file: string, name: string) =>
  agent(nodeId).post<{ taskId?: string; name?: string } | undefined>(
    '/virt/import',
    { file, name },
    failingAs('提交失败', LONG_TIMEOUT),
  );
