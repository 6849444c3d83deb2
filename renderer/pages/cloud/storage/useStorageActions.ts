/*
 * Builds the actions of a storage page, each of which asks first and then sends its request.
 * Creating and renaming ask for a text and hand their request to `followChange`, which lists the
 * folder again if it is still shown. Download and removal ask through the `confirm` option of
 * `useAction` and open the task they get back in the monitor; they do not refresh the listing
 * themselves.
 */
import { useAction } from '@/composables/useAction';
import { DESKTOP } from '@/features/tasks/tasks';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { promptText } from '@/lib/feedback';
import type { PlacedEntry, StorageFolder } from './entries';
import type { Store } from './stores';
import type { FolderListing } from './useListing';

/** An action of one folder or entry does not hold up that of another. */
const key = (...args: unknown[]) => JSON.stringify(args);

/** The actions that begin with a question. Each goes to the folder that was given at the press. */
export function useStorageActions(store: Store, { followChange }: FolderListing) {
  const { requests } = store;
  const monitor = useTaskMonitor();

  // The last argument makes the table count as loading while the folder is being created.
  const creation = useAction(
    (folder: StorageFolder, name: string) => followChange(folder, requests.createFolder(folder, name), true),
    { failed: '创建文件夹失败', success: '文件夹创建成功', key },
  );
  async function createFolder(folder: StorageFolder) {
    const answer = await promptText('请输入文件夹名称', { title: '新建文件夹', placeholder: '例如：photos' });
    const name = answer?.trim();
    // No answer and a name of nothing but blanks both end here without a request.
    if (name) await creation.run(folder, name);
  }

  const renaming = useAction(
    (target: PlacedEntry, name: string) =>
      followChange(target.folder, requests.rename!(target, name), store.renameLoads),
    { failed: '重命名失败', success: '重命名成功', key },
  );
  async function rename(target: PlacedEntry) {
    // Only for a store that has a `renameQuestion`, which S3 has not. `text` is the prompt's own
    // argument; the rest, such as the title or the check for a problem, goes in as options.
    const { text, ...question } = store.renameQuestion!(target.entry);
    const name = (await promptText(text, { ...question, initial: target.entry.name }))?.trim();
    // Confirming the name unchanged sends nothing.
    if (name && name !== target.entry.name) await renaming.run(target, name);
  }

  const download = useAction(
    async (target: PlacedEntry) => {
      // Folders and files have separate requests; a store must have `downloadFolder` wherever a
      // folder can be downloaded.
      const start = target.entry.isDir ? requests.downloadFolder! : requests.download;
      monitor.open(await start(target), DESKTOP);
    },
    {
      failed: '下载失败',
      confirm: ({ entry }) => ({
        title: '下载确认',
        text: `确定要下载${store.downloadLabel(entry)}吗？`,
        confirm: store.downloadButton,
        kind: 'info',
      }),
      key,
    },
  );

  const remove = useAction(
    async (target: PlacedEntry) => monitor.open(await requests.remove(target), DESKTOP),
    {
      failed: '删除失败',
      confirm: ({ entry }) => ({
        title: '删除确认',
        text: `确定要删除${store.deleteLabel(entry)}吗？此操作不可恢复！`,
        confirm: '确定删除',
        danger: true,
      }),
      key,
    },
  );

  return { createFolder, rename, download: download.run, remove: remove.run };
}
