import { formatSize } from '@/lib/size';

/** One entry of a folder, as the node's agent lists it. */
export interface FileEntry {
  name: string;
  /** "directory" or "folder", "file", "text", "image", "archive" or "executable". */
  type?: string;
  /** Under the agent's data root, with a leading slash. */
  relativePath?: string;
  sizeBytes?: number;
  /** The agent's own text for the size. */
  size?: string;
  modified?: string;
  modifiedTime?: string;
  permissions?: string;
  owner?: string;
}

/** An entry as a request names it. */
export interface FileItemRef {
  path: string;
  name: string;
  type: 'folder' | 'file';
}

/** A folder together with the node that it lies on. */
export interface NodeFolder {
  nodeId: string;
  path: string;
}

export const isFolder = ({ type }: Pick<FileEntry, 'type'>) => type === 'directory' || type === 'folder';
export const itemTypeOf = (entry: Pick<FileEntry, 'type'>): FileItemRef['type'] =>
  isFolder(entry) ? 'folder' : 'file';

export const withLeadingSlash = (path: string) => (path.startsWith('/') ? path : `/${path}`);
export const childPath = (folder: string, name: string) => `${folder.replace(/\/$/, '')}/${name}`;

/** What stands before the last slash: the empty text for an entry of the root. */
export const parentFolder = (path = '') => path.slice(0, Math.max(path.lastIndexOf('/'), 0));
/** The same with "/" for the root, as copying and moving want it. */
export const sourceFolder = (path?: string) => parentFolder(path) || '/';

export const toItemRef = (entry: FileEntry): FileItemRef => ({
  path: parentFolder(entry.relativePath),
  name: entry.name,
  type: itemTypeOf(entry),
});

/** In lower case; the whole name when it has no dot. */
export const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase();

/** The dot that begins a name starts no extension. */
export function withoutExtension(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(0, dot) : name;
}

/** The folder that an archive unpacks into, and the name proposed for a new archive. */
export function baseName(name: string): string {
  const tarball = /\.(tar\.gz|tgz)$/i.exec(name);
  return tarball ? name.slice(0, tarball.index) : withoutExtension(name);
}

/** The rows that offer "解压". */
export const LISTED_AS_ARCHIVE = ['.zip', '.rar', '.7z', '.tar', '.gz', '.tgz'];
/** The names whose click offers to unpack them; a lone ".gz" opens in the viewer. */
export const OPENED_AS_ARCHIVE = ['.zip', '.rar', '.7z', '.tar', '.tar.gz', '.tgz'];

export const isArchiveFile = ({ name, type }: FileEntry, endings: string[]) =>
  type === 'archive' || endings.some((ending) => name.toLowerCase().endsWith(ending));

const IMAGE_EXTENSIONS = ['jpg', 'jpeg', 'png', 'gif', 'bmp', 'webp', 'svg', 'ico', 'tiff', 'tif'];
export const isImageFile = (name: string) => IMAGE_EXTENSIONS.includes(extensionOf(name));

export const modifiedOf = (entry: FileEntry) => entry.modified || entry.modifiedTime || '';

export function formatFileSize({ size, sizeBytes }: FileEntry): string {
  if (size && typeof size === 'string') return size;
  const bytes = Number(sizeBytes ?? 0);
  if (bytes < 0) return '-';
  return formatSize(bytes, {
    missing: '-',
    decimals: (value, unit) => (unit === 'B' || value >= 10 ? 0 : 1),
  });
}
