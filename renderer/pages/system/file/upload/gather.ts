import { promiseTimeout } from '@vueuse/core';

export const MAX_TOTAL_FILES = 500;
const MAX_DEPTH = 10;
const BATCH_SIZE = 50;
const BATCH_PAUSE = 10;

export interface LocalFile {
  localPath: string;
  /** Inside what was picked or dropped, with the file's name at its end. */
  relativePath: string;
  size: number;
}

export interface Gathered {
  files: LocalFile[];
  /** The walk stopped at `MAX_TOTAL_FILES`, and there was more. */
  hitLimit: boolean;
  /** How many entries lay too deep or could not be read. */
  leftOut: number;
}

export const toLocalFile = (file: File): LocalFile => ({
  localPath: api.getDroppedPath(file),
  relativePath: file.webkitRelativePath || file.name,
  size: file.size,
});

/** One call returns at most 100 entries. */
async function readAll(folder: FileSystemDirectoryEntry): Promise<FileSystemEntry[]> {
  const reader = folder.createReader();
  const entries: FileSystemEntry[] = [];
  for (;;) {
    const more = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (!more.length) return entries;
    entries.push(...more);
  }
}

const readFile = (entry: FileSystemFileEntry) =>
  new Promise<File>((resolve, reject) => entry.file(resolve, reject));

/** Only a dropped item itself is sure to have a local path; those below it follow from that. */
interface Place extends Omit<LocalFile, 'size'> {
  depth: number;
}

const below = ({ localPath, relativePath, depth }: Place, name: string): Place => ({
  localPath: `${localPath}/${name}`,
  relativePath: `${relativePath}/${name}`,
  depth: depth + 1,
});

/** Asked whenever there is more to take, so a full list means that something did not fit. */
function hasRoom(gathered: Gathered): boolean {
  gathered.hitLimit ||= gathered.files.length >= MAX_TOTAL_FILES;
  return !gathered.hitLimit;
}

async function traverseTree(entry: FileSystemEntry, place: Place, gathered: Gathered): Promise<void> {
  if (!hasRoom(gathered)) return;
  if (place.depth > MAX_DEPTH) return void gathered.leftOut++;
  try {
    if (entry.isDirectory) return await traverseFolder(entry as FileSystemDirectoryEntry, place, gathered);
    const { size } = await readFile(entry as FileSystemFileEntry);
    const { localPath, relativePath } = place;
    if (hasRoom(gathered)) gathered.files.push({ localPath, relativePath, size });
  } catch {
    gathered.leftOut++;
  }
}

async function traverseFolder(folder: FileSystemDirectoryEntry, place: Place, gathered: Gathered) {
  const entries = await readAll(folder);
  for (let start = 0; start < entries.length && hasRoom(gathered); start += BATCH_SIZE) {
    if (start > 0) await promiseTimeout(BATCH_PAUSE);
    const batch = entries.slice(start, start + BATCH_SIZE);
    await Promise.all(batch.map((entry) => traverseTree(entry, below(place, entry.name), gathered)));
  }
}

/** The files of a drop, with everything inside its folders. */
export async function gatherDrop({ items }: DataTransfer): Promise<Gathered> {
  const dropped = [...items].flatMap((item) => {
    const file = item.getAsFile();
    return file ? [{ file: toLocalFile(file), entry: item.webkitGetAsEntry() }] : [];
  });
  const gathered: Gathered = { files: [], hitLimit: false, leftOut: 0 };
  if (!dropped.some(({ entry }) => entry?.isDirectory))
    return { ...gathered, files: dropped.map(({ file }) => file) };

  for (const { file, entry } of dropped) {
    if (entry) await traverseTree(entry, { ...file, depth: 0 }, gathered);
    else gathered.leftOut++;
  }
  return gathered;
}
