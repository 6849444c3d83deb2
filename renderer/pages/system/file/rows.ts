import type { TagTable } from '@/lib/tags';
import { isArchiveFile, isFolder, LISTED_AS_ARCHIVE, type FileEntry } from './entries';

export const ACTION_LABELS = {
  download: '下载',
  'download-folder': '下载',
  compress: '压缩',
  decompress: '解压',
  rename: '重命名',
  delete: '删除',
  edit: '编辑',
  permission: '权限',
};
type RowAction = keyof typeof ACTION_LABELS;

/** What the listing asks of its page. */
export type FileAction =
  | { action: RowAction | 'open' | 'add-to-clipboard'; file: FileEntry }
  | { action: 'batch-add-to-clipboard' | 'batch-delete'; files: FileEntry[] };

export function actionsOf(entry: FileEntry): RowAction[] {
  if (isFolder(entry)) return ['download-folder', 'compress', 'rename', 'delete', 'permission'];
  if (isArchiveFile(entry, LISTED_AS_ARCHIVE))
    return ['download', 'rename', 'delete', 'permission', 'decompress'];
  return ['download', 'compress', 'rename', 'delete', 'edit', 'permission'];
}

/** The type whose icon a row has: an archive is known by its name too. */
export function iconTypeOf(entry: FileEntry): string | undefined {
  if (isFolder(entry) || entry.type === 'image') return entry.type;
  return isArchiveFile(entry, LISTED_AS_ARCHIVE) ? 'archive' : entry.type;
}

export const TYPE_TAGS: TagTable = {
  directory: { label: '文件夹', tag: 'primary' },
  folder: { label: '文件夹', tag: 'primary' },
  archive: { label: '压缩包', tag: 'warning' },
  image: { label: '图片', tag: 'danger' },
  text: { label: '文本', tag: 'success' },
  executable: { label: '可执行', tag: 'info' },
  file: { label: '文件', tag: 'info' },
};

export const tagTypeOf = ({ type = '' }: FileEntry) => (Object.hasOwn(TYPE_TAGS, type) ? type : 'file');
