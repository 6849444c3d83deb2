import { open, stat, type FileHandle } from 'node:fs/promises';
import { Readable } from 'node:stream';
import type { selectFiles, selectFolder, statFile } from '@bridge/storage';
import { handle, handleFrom, logged } from '../core/ipc';
import { readExactly } from '../core/read-file';
import { showOpenDialog } from '../window/file-dialogs';
import { validateLocalPath } from './checks';

/** With smaller reads an HTTP upload reaches a third of its speed. */
const HTTP_PIECE = 1024 * 1024;

/** The requests with which a store's page picks what to upload; `label` names the store in the log. */
export function registerLocalFileIpc(
  store: {
    selectFiles: ReturnType<typeof selectFiles>;
    selectFolder: ReturnType<typeof selectFolder>;
    statFile: ReturnType<typeof statFile>;
  },
  label: string,
): void {
  const sizeOf = logged(`${label} 文件信息`, '', async (path: string) => ({ size: (await stat(path)).size }));
  handleFrom(store.selectFiles, (page) =>
    showOpenDialog(page, { title: '选择文件', properties: ['openFile', 'multiSelections'] }),
  );
  handleFrom(store.selectFolder, (page) =>
    showOpenDialog(page, { title: '选择文件夹', properties: ['openDirectory'] }),
  );
  handle(store.statFile, (path) => sizeOf(validateLocalPath(path, 'filePath')));
}

export interface LocalFile {
  handle: FileHandle;
  size: number;
}

/** Opens a file before anything is sent: one that cannot be read must not touch its namesake on the server. */
export async function withLocalFile<Result>(path: string, use: (file: LocalFile) => Promise<Result>) {
  // Opening a pipe would wait for ever.
  if (!(await stat(path)).isFile()) throw new Error('所选路径不是文件');
  const handle = await open(path);
  try {
    return await use({ handle, size: (await handle.stat()).size });
  } finally {
    await handle.close();
  }
}

/** The file as the body of a request, read ahead while the connection sends. */
export const bodyOf = ({ handle, size }: LocalFile) =>
  Readable.from(readExactly(handle, HTTP_PIECE, size), { objectMode: false, highWaterMark: 4 * HTTP_PIECE });
