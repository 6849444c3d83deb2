/*
 * Starts a task that saves a whole folder of a node. `scanNodeDir` first walks the folder through
 * `listFolder` and gathers files and damaged names; only then does `saveTree` call `saveNodeFile`
 * for the files, one request for each. A folder that is too large or cannot be listed therefore
 * fails before any file is fetched.
 */
import type { WebContents } from 'electron';
import { logger } from '../core/logger';
import { pipeToFile, startTransfer } from '../task/transfer';
import { checkDownloadCount, DAMAGED_NAME, isDamaged, saveTree, type LeftOut } from '../task/tree';
import { forwardRequest, streamRequest } from '../transport/request';
import { absolutePath, checkOptions, filledText } from './checks';
import { totalSizeOf } from './reply';

interface NodeFile {
  /** The folder on the node. */
  dirPath: string;
  name: string;
  size: number;
}

/** What an agent says of an entry. */
interface FileEntry {
  name: string;
  type?: string;
  relativePath?: string;
  sizeBytes?: number;
}

/**
 * Fails on three levels: the HTTP status, a body that is not JSON, and a body whose `success` is
 * not exactly true. A successful reply whose `data` is no array counts as an empty folder.
 */
async function listFolder(nodeId: number, dirPath: string): Promise<FileEntry[]> {
  const reply = await forwardRequest(nodeId, { path: `/file-list?path=${encodeURIComponent(dirPath)}` });
  if (reply.status !== 200) throw new Error(`列举目录失败 (HTTP ${reply.status})`);
  let body: { success?: boolean; message?: string; data?: unknown } | null;
  try {
    body = JSON.parse(reply.body);
  } catch {
    throw new Error('解析目录列表响应失败');
  }
  if (body?.success !== true) throw new Error(body?.message || '列举目录失败');
  return Array.isArray(body.data) ? body.data : [];
}

/** Every file under a folder of a node, in the agent's order. */
async function scanNodeDir(nodeId: number, root: string, signal: AbortSignal) {
  const files: NodeFile[] = [];
  const leftOut: LeftOut[] = [];
  let entryCount = 0;

  async function scan(dirPath: string): Promise<void> {
    // `listFolder` takes no signal, so a cancel is noticed only between listings, before and after
    // each one.
    signal.throwIfAborted();
    const entries = await listFolder(nodeId, dirPath);
    signal.throwIfAborted();
    // Folders count too, or one that lists itself would be scanned for ever.
    entryCount += entries.length;
    // Checked before the entries are walked, so the scan stops before it goes any deeper. The
    // count runs over the whole tree, not over one folder.
    checkDownloadCount(entryCount);
    for (const { name, type, relativePath, sizeBytes } of entries) {
      // For the root the prefix is empty, which gives `/etc` and not `//etc`.
      const path = `${dirPath === '/' ? '' : dirPath}/${name}`;
      // Tested before the type, so a folder with a damaged name is noted once and never entered.
      if (isDamaged(name)) leftOut.push({ remotePath: path, reason: DAMAGED_NAME });
      else if (type === 'directory' || type === 'folder') await scan(relativePath || path);
      else files.push({ dirPath, name, size: sizeBytes || 0 });
    }
  }

  await scan(root);
  return { files, leftOut };
}

async function saveNodeFile(nodeId: number, { dirPath, name }: NodeFile, path: string, signal: AbortSignal) {
  const query = `path=${encodeURIComponent(dirPath)}&name=${encodeURIComponent(name)}&type=file`;
  const reply = await streamRequest(nodeId, { path: `/file/download?${query}`, signal });
  if (reply.status !== 200) {
    // The refusal's body is not read, so its stream is destroyed to free the connection.
    reply.stream.destroy();
    throw new Error(`下载失败: ${name} (HTTP ${reply.status})`);
  }
  await pipeToFile(reply.stream, path, totalSizeOf(reply), signal);
}

/** Saves a folder of a node with everything in it. */
export function downloadNodeDir(page: WebContents, options: unknown): string {
  const given = checkOptions(options);
  const nodeId = filledText(given.nodeId, 'nodeId');
  const remotePath = absolutePath(given.path, 'dirPath');
  // Empty parts are skipped: `/var/log/` gives `log`, while `/` has no part left and gives
  // `download`.
  const folderName = remotePath.split('/').findLast(Boolean) ?? 'download';

  return startTransfer({
    page,
    name: `下载文件夹 ${folderName}`,
    type: 'download',
    data: { nodeId, remotePath },
    logTitle: '下载任务',
    async job(_taskId, signal, onProgress, addLog) {
      addLog('正在扫描文件列表...');
      const node = Number(nodeId);
      const { files, leftOut } = await scanNodeDir(node, remotePath, signal);
      // A folder with nothing but damaged names is not empty: it goes on, so that `saveTree`
      // receives what was left out.
      if (!files.length && !leftOut.length) throw new Error('文件夹为空');
      // Paths become relative to the chosen folder. With `/srv/www` chosen, `a.css` in
      // `/srv/www/css` is cut to `/css/a.css` and then loses its leading slash: `css/a.css`. The
      // cut goes by length, so it counts on `dirPath` starting with `remotePath`.
      const tree = {
        name: folderName,
        leftOut,
        files: files.map((file) => ({
          ...file,
          relativePath: `${file.dirPath.slice(remotePath.length)}/${file.name}`.replace(/^\/+/, ''),
        })),
      };
      const saved = await saveTree(tree, { signal, onProgress, addLog }, (file, savePath) =>
        saveNodeFile(node, file, savePath, signal),
      );
      logger.info('下载任务', `文件夹下载完成: ${folderName} -> ${saved.savePath}`);
      return saved;
    },
  });
}
