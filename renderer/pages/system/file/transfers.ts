import { useAction } from '@/composables/useAction';
import { downloadFile } from '@/features/nodes/api';
import { DESKTOP } from '@/features/tasks/tasks';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { downloadFolder, pasteEntries, type Paste } from './api';
import { isFolder, type FileEntry, type NodeFolder } from './entries';
import { useClipboard } from './useClipboard';

/** Saves a file or a whole folder into the desktop's downloads folder. */
export function useDownload() {
  const monitor = useTaskMonitor();

  async function download(folder: NodeFolder, entry: FileEntry) {
    const start = isFolder(entry) ? downloadFolder : downloadFile;
    monitor.open(await start(folder, entry.name), DESKTOP);
  }

  return useAction(download, {
    confirm: (_folder, entry) => ({
      ...(isFolder(entry)
        ? { title: '文件夹下载', text: `确认下载文件夹"${entry.name}"？` }
        : { title: '文件下载', text: `确认下载 ${entry.name}？` }),
      kind: 'info',
      confirm: '下载',
    }),
    success: (_result, _folder, { name }) => `下载 ${name} 已开始`,
    failed: '下载启动失败',
  });
}

const OPERATION_NAMES = { copy: '复制', move: '移动' };

/** Copies or moves entries of the clipboard into a folder of their node. `done` is told of what needed no task. */
export function usePaste(done: () => unknown) {
  const monitor = useTaskMonitor();
  const clipboard = useClipboard();

  async function handleClipboardPaste(destination: NodeFolder, paste: Paste) {
    const task = await pasteEntries(destination, paste);
    if (task?.taskId) monitor.open(task.taskId, destination.nodeId);
    else done();
    if (paste.operation === 'move')
      clipboard.removeByIds(clipboard.itemsAt(destination.nodeId, paste.items).map(({ id }) => id));
  }

  return useAction(handleClipboardPaste, {
    key: ({ nodeId }) => nodeId,
    confirm(_destination, { operation, items }) {
      const name = OPERATION_NAMES[operation];
      const text = `确定将 ${items.length} 个项目${name}到当前目录？`;
      return { title: `${name}确认`, text, kind: 'info', confirm: name };
    },
    success: (_result, _destination, { operation }) => `${OPERATION_NAMES[operation]}任务已创建`,
    failed: '请求失败',
  });
}
