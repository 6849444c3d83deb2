/*
 * Downloads a single file or a whole folder over SFTP, each on one connection that lasts until the
 * last byte is saved. A folder is first scanned completely into a tree of files, folders and
 * left-out entries, and only then saved file by file. No idle limit is set, so a silent server is
 * not timed out once connected; the signal can still end the task.
 */
import { Readable } from 'node:stream';
import type { Stats } from 'ssh2';
import { resolveSavePath } from '../core/save-path';
import { joinRemotePath, lastSegment } from '../storage/names';
import { megabytes, pipeToFile, type Saved, type Transfer } from '../task/transfer';
import {
  checkDownloadCount,
  DAMAGED_NAME,
  keepsPlace,
  saveTree,
  type LeftOut,
  type ScannedTree,
} from '../task/tree';
import { isRefusal, withoutDots } from './channel';
import { withSftp, type Sftp } from './connection';
import { checkEntry, leadsToEntry, statFile } from './entries';
import { readRemoteFile } from './pieces';

/**
 * Readable.from defaults to object mode; turning it off makes this a stream of bytes.
 */
const streamOf = (sftp: Sftp, path: string, size: number) =>
  Readable.from(readRemoteFile(sftp, path, size), { objectMode: false });

/** Returns the saved file's path. */
export function downloadFile(credentialId: number, path: string, transfer: Transfer): Promise<string> {
  const { signal, onProgress, addLog } = transfer;
  const download = async (sftp: Sftp) => {
    const name = lastSegment(path);
    // This comes before a save path is chosen, so a folder or a damaged name fails first.
    const { size = 0 } = await statFile(sftp, path);
    const savePath = resolveSavePath(name);
    addLog(`开始下载: ${name}`);
    if (size) addLog(`文件大小: ${megabytes(size)} MB`);
    addLog(`保存到: ${savePath}`);
    await pipeToFile(streamOf(sftp, path, size), savePath, size, signal, onProgress);
    addLog('下载完成');
    return savePath;
  };
  return withSftp(credentialId, download, { signal });
}

/** The attributes of the regular file that an entry is or points to. Reading a pipe would wait for ever. */
async function regularFileOf(sftp: Sftp, path: string, attrs: Stats): Promise<Stats | undefined> {
  try {
    const target = attrs.isSymbolicLink() ? await sftp.stat(path) : attrs;
    // Without a mode the type can't be told, so the entry is taken for a file.
    return target.isFile() || target.mode === undefined ? target : undefined;
  } catch (error) {
    // A refusal, as for a link that points nowhere, costs only this entry. Other errors, such as a
    // lost connection, stop the whole scan.
    if (isRefusal(error)) return undefined;
    throw error;
  }
}

async function scanRemoteDir(sftp: Sftp, root: string): Promise<ScannedTree> {
  const leftOut: LeftOut[] = [];
  const tree: ScannedTree = { name: lastSegment(root), files: [], folders: [], leftOut };
  // Counts across all levels, and includes entries that are left out later.
  let entryCount = 0;

  async function scan(folder: string, prefix: string): Promise<void> {
    const entries = withoutDots(await sftp.readdir(folder));
    for (const { filename, attrs } of entries) {
      checkDownloadCount(++entryCount);
      const path = joinRemotePath(folder, filename);
      const relativePath = prefix + filename;
      if (!keepsPlace(relativePath, path, leftOut)) continue;
      if (!(await leadsToEntry(sftp, path, entries))) {
        leftOut.push({ remotePath: path, reason: DAMAGED_NAME });
        continue;
      }
      // A link to a folder is not entered: it goes on to regularFileOf, which follows it, finds no
      // file and has it left out. Thus links can't lead the scan in circles.
      if (attrs.isDirectory()) {
        tree.folders.push(relativePath);
        // With root /srv/www, the folder css is scanned with the prefix "css/", so its a.css gets
        // the relative path css/a.css.
        await scan(path, `${relativePath}/`);
        continue;
      }
      const file = await regularFileOf(sftp, path, attrs);
      if (file) tree.files.push({ path, relativePath, size: file.size ?? 0 });
      else leftOut.push({ remotePath: path, reason: '不是普通文件' });
    }
  }

  await checkEntry(sftp, root);
  await scan(root, '');
  return tree;
}

export function downloadDir(credentialId: number, root: string, transfer: Transfer): Promise<Saved> {
  const { signal } = transfer;
  const download = async (sftp: Sftp) =>
    saveTree(await scanRemoteDir(sftp, root), transfer, ({ path, size }, savePath) =>
      pipeToFile(streamOf(sftp, path, size), savePath, size, signal),
    );
  return withSftp(credentialId, download, { signal });
}
