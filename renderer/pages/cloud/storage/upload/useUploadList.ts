/*
 * Collects local paths from dialogs and drops, looks up the sizes of files in the background and
 * submits the list as one task. Both ways in meet in `addPaths`, which removes duplicates before
 * anything is looked up. Picking and uploading share `error`, so a new addition or upload wipes
 * the earlier message. `items` is shallow: adding and removing must replace the array, while a
 * size is written into its item, which is reactive itself.
 */
import { ref, shallowReactive, shallowRef } from 'vue';
import { DESKTOP } from '@/features/tasks/tasks';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { cleanIpcError, toast } from '@/lib/feedback';
import type { LocalFile, StorageRequests } from '../api';
import type { StorageFolder } from '../entries';
import type { Store } from '../stores';

export interface UploadItem extends LocalFile {
  isDir: boolean;
  /** 0 until it has been looked up. */
  size: number;
}

/** The local files and folders that wait in the upload drawer, and their submission as one task. */
export function useUploadList({ requests, maxFileSize = Infinity }: Store) {
  const items = shallowRef<UploadItem[]>([]);
  const error = ref('');
  const isUploading = ref(false);

  // Compares by identity, so it needs the very object from the list, not a copy.
  const remove = (item: UploadItem) => void (items.value = items.value.filter((other) => other !== item));

  async function resolveFileSizes(files: UploadItem[]) {
    const refused: string[] = [];
    for (const file of files) {
      // A file that cannot be read stays; the upload then says why.
      const { size } = await requests.statFile(file.path).catch(() => ({ size: 0 }));
      file.size = size;
      // A file of exactly the limit stays, and a store without a limit compares with Infinity and
      // refuses nothing.
      if (size <= maxFileSize) continue;
      remove(file);
      refused.push(file.name);
    }
    if (refused.length) toast.error(`${refused.join('、')} 超过 1GB 限制，已拒绝上传`);
  }

  function addPaths(paths: string[], isDir: boolean) {
    error.value = '';
    const listed = new Set(items.value.map(({ path }) => path));
    // The Set drops repeats within one choice, `listed` those of earlier ones. Names are cut at
    // either slash: C:\films\over becomes "over".
    const added = [...new Set(paths)]
      .filter((path) => !listed.has(path))
      .map((path) => shallowReactive({ path, name: path.split(/[/\\]/).at(-1)!, isDir, size: 0 }));
    items.value = [...items.value, ...added];
    // Folders get no lookup, so they keep size 0 and the limit does not touch them.
    if (!isDir) void resolveFileSizes(added);
  }

  async function pick(select: StorageRequests['selectFiles'], isDir: boolean) {
    try {
      const { canceled, filePaths } = await select();
      if (!canceled && filePaths.length) addPaths(filePaths, isDir);
    } catch (failure) {
      error.value = cleanIpcError(failure, isDir ? '选择文件夹失败' : '选择文件失败');
    }
  }

  /** A dropped folder is listed as a file; the main process tells them apart. */
  function drop({ files }: DataTransfer) {
    if (!files.length) return;
    // Files without a path are left out silently while another has one; the warning comes only
    // when none has.
    const paths = [...files].map((file) => api.getDroppedPath(file)).filter(Boolean);
    if (paths.length) addPaths(paths, false);
    else toast.warning('拖拽文件无法获取路径，请使用"选择文件"按钮');
  }

  async function startUpload(folder: StorageFolder) {
    isUploading.value = true;
    error.value = '';
    try {
      useTaskMonitor().open(await requests.upload(folder, items.value), DESKTOP);
    } catch (failure) {
      // The failure ends here and the promise still resolves, so a caller learns of it from
      // `error`. The list is kept either way.
      error.value = cleanIpcError(failure, '提交上传任务失败');
      toast.error(error.value);
    } finally {
      isUploading.value = false;
    }
  }

  return {
    items,
    error,
    isUploading,
    pickFiles: () => pick(requests.selectFiles, false),
    pickFolder: () => pick(requests.selectFolder!, true),
    drop,
    remove,
    clear: () => void (items.value = []),
    startUpload,
  };
}
