import { agent, isSuccess, type AgentReply, type RequestOptions } from '@/lib/agent';
import { path } from '@/lib/path';
import {
  childPath,
  toItemRef,
  withLeadingSlash,
  type FileEntry,
  type FileItemRef,
  type NodeFolder,
} from './entries';

const TIMEOUT = 15_000;
const IMAGE_TIMEOUT = 30_000;

type TaskRef = { taskId?: string } | null | undefined;

/** A refused read has its reason in `message` under a 2xx status, and in `error` under any other. */
const readOptions = (refused: string): RequestOptions => ({
  timeout: TIMEOUT,
  preferError: (status) => !isSuccess(status),
  refused: (status) => (isSuccess(status) ? refused : `请求失败 (HTTP ${status})`),
});

/** The paths below /file have the reason of a refusal in `error`. */
const post = <Data = void>(nodeId: string, route: string, body: object, options: RequestOptions) =>
  agent(nodeId).post<Data>(route, body, { preferError: true, ...options });

async function startTask(nodeId: string, route: string, body: object, failed: string): Promise<string> {
  const task = await post<TaskRef>(nodeId, route, body, { failed });
  if (!task?.taskId) throw new Error('未返回任务ID');
  return task.taskId;
}

export async function listFolder(folder: NodeFolder): Promise<FileEntry[]> {
  const entries = await agent(folder.nodeId).get<FileEntry[]>(
    path`/file-list?path=${withLeadingSlash(folder.path)}`,
    readOptions('获取文件列表失败'),
  );
  return Array.isArray(entries) ? entries : [];
}

/** Returns the picture as a data URL. */
export async function readImage(folder: NodeFolder, name: string): Promise<string> {
  const { status, headers, body } = await agent(folder.nodeId).raw(
    'GET',
    path`/image?path=${folder.path}&name=${name}`,
    { timeout: IMAGE_TIMEOUT, failed: '图片加载失败' },
  );
  if (isSuccess(status) && body && typeof body === 'string')
    return `data:${headers['content-type'] || 'image/png'};base64,${body}`;
  throw new Error((body as AgentReply | null)?.message || `图片加载失败 (HTTP ${status})`);
}

export interface TextFile {
  content: string;
  info?: Pick<FileEntry, 'modified' | 'permissions'>;
}

export async function readText(folder: NodeFolder, name: string): Promise<TextFile> {
  const file = await agent(folder.nodeId).get<Partial<TextFile> | undefined>(
    path`/text?path=${folder.path}&name=${name}`,
    { ...readOptions('加载文件失败'), failed: '加载文件失败' },
  );
  return { content: file?.content ?? '', info: file?.info };
}

export const saveText = (folder: NodeFolder, name: string, content: string) =>
  agent(folder.nodeId).post(
    '/text',
    { path: folder.path, name, content },
    { timeout: TIMEOUT, failed: '保存失败' },
  );

export type FileTarget = Pick<FileItemRef, 'name' | 'path'>;

/** Returns those of the files that the node already has. */
export async function findExisting(nodeId: string, files: FileTarget[]): Promise<FileTarget[]> {
  const results = await post<(FileTarget & { exists: boolean })[]>(
    nodeId,
    '/file/upload/check',
    { files },
    { timeout: TIMEOUT },
  );
  return Array.isArray(results) ? results.filter(({ exists }) => exists) : [];
}

export async function uploadFile(nodeId: string, localPath: string, target: FileTarget): Promise<void> {
  const reply = await api.uploadFile(Number(nodeId), { localPath, ...target });
  if (reply?.success !== true) throw new Error(String(reply?.error ?? ''));
}

/** Returns the id of a task of the desktop. */
export const downloadFolder = (folder: NodeFolder, name: string) =>
  api.downloadNodeDir({ nodeId: folder.nodeId, path: childPath(folder.path, name) });

export const extractArchive = (nodeId: string, archive: FileEntry) =>
  startTask(nodeId, '/file/extract', { path: archive.relativePath ?? '' }, '创建解压任务失败');

export type ArchiveFormat = 'zip' | 'tar.gz';

export const compressEntry = (nodeId: string, entry: FileEntry, name: string, format: ArchiveFormat) =>
  startTask(nodeId, '/file/compress', { path: entry.relativePath, name, format }, '创建压缩任务失败');

export const downloadRemote = (nodeId: string, url: string, filename: string) =>
  startTask(nodeId, '/file/download-remote', { url, ...(filename && { filename }) }, '创建下载任务失败');

export const deleteEntry = (nodeId: string, entry: FileEntry) =>
  post(nodeId, '/file/delete', toItemRef(entry), { failed: '删除失败' });

export const deleteEntries = (nodeId: string, entries: FileEntry[]) =>
  post<TaskRef>(
    nodeId,
    '/file/delete-batch',
    { items: entries.map(toItemRef) },
    { timeout: TIMEOUT, failed: '批量删除失败' },
  );

export function renameEntry(nodeId: string, entry: FileEntry, newName: string) {
  const { path, name } = toItemRef(entry);
  return post(nodeId, '/file/rename', { path, name, newName }, { failed: '重命名失败' });
}

export const setPermission = (
  nodeId: string,
  entry: FileEntry,
  permission: { owner: string; mode: string; recursive: boolean },
) => post(nodeId, '/file/permission', { ...toItemRef(entry), ...permission }, { failed: '权限设置失败' });

export const createEntry = (folder: NodeFolder, name: string, type: FileItemRef['type']) =>
  post(folder.nodeId, '/file/create', { path: folder.path, name, type }, { failed: '创建失败' });

export interface Paste {
  operation: 'copy' | 'move';
  items: FileItemRef[];
  overwrite: boolean;
}

export const pasteEntries = (destination: NodeFolder, { operation, items, overwrite }: Paste) =>
  post<TaskRef>(
    destination.nodeId,
    path`/file/${operation}`,
    { items, destination: destination.path, overwrite },
    { timeout: TIMEOUT, refused: '操作失败' },
  );
