/*
 * Lists, creates, restores and deletes backups with the files on disk as the only record: the kind
 * follows from a file's ending, size and time from its status. Creating and restoring answer with
 * a task id and leave the actual change to the task's `done`, so a new backup is not listed right
 * away.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { gunzipSync, gzipSync } from 'node:zlib';
import type { ContainerSettings } from './container-engine';
import type { FleetPeer } from './peer';
import { good, Refusal, type Family } from './routes';

/**
 * Must match the ending that `writeBackup` gives to a full backup.
 */
const isFull = (fileName: string) => fileName.endsWith('.tar.gz');
/**
 * A container's folder is made with its first backup, so a missing folder means no backups.
 */
const namesIn = (folder: string) => (existsSync(folder) ? readdirSync(folder) : []);

function writeBackup(folder: string, settings: ContainerSettings, type: string): void {
  // The time is reduced to its digits down to the millisecond, 08:30:05.120 ending in `083005120`.
  // Two backups of one kind within a millisecond would share a name.
  const file = join(folder, `${settings.name}_${new Date().toISOString().replace(/\D/g, '')}`);
  const text = JSON.stringify(settings);
  mkdirSync(folder, { recursive: true });
  // Both kinds hold the same JSON; a full one is merely compressed.
  if (type === 'full') writeFileSync(`${file}.tar.gz`, gzipSync(text));
  else writeFileSync(`${file}.json`, text);
}

/** Gives a container a backup of each kind, and so its node the folder /backup. */
export function addSampleBackups({ root, containers }: FleetPeer, name: string): void {
  for (const type of ['config', 'full'])
    writeBackup(join(root, 'backup', name), containers.get(name).settings, type);
}

/** Backups are files under /backup/<container>/, as on a real node. They hold only the container's settings. */
export const containerBackups: Family = ({ answer, containers, tasks, root }) => {
  const backupFolder = join(root, 'backup');
  const folderOf = (container: string) => join(backupFolder, basename(container));

  function existingFile(container: string, fileName: string): string {
    const file = join(folderOf(container), basename(fileName));
    // An empty name has to be caught apart, because the joined path would then be the folder
    // itself, which may exist.
    if (!fileName || !existsSync(file)) throw new Refusal('备份文件不存在', 404);
    return file;
  }

  const backupsOf = (container: string) =>
    namesIn(folderOf(container)).map((fileName) => {
      const { size, mtime } = statSync(join(folderOf(container), fileName));
      return {
        container,
        fileName,
        type: isFull(fileName) ? 'full' : 'config',
        size,
        time: mtime.toISOString(),
      };
    });

  answer('GET /backups', ({ query }) => {
    const container = query.get('container');
    // Without a container, each folder under /backup counts as one.
    const backups = (container ? [container] : namesIn(backupFolder)).flatMap(backupsOf);
    // ISO times in UTC sort as text in order of time; swapping the two puts the newest first.
    return good({ backups: backups.toSorted((a, b) => b.time.localeCompare(a.time)) });
  });

  answer('POST /backups/create', ({ body: { container, type } }) => {
    // Copied now, so that changes to the container while the task runs do not reach the backup.
    const settings = structuredClone(containers.get(container).settings);
    const taskId = tasks.start('container-backup', {
      name: `备份容器 ${container}`,
      milliseconds: 1500,
      done: () => writeBackup(folderOf(container), settings, type),
    });
    return good({ taskId });
  });

  answer('POST /backups/restore', ({ body: { container, fileName } }) => {
    // Read before the task starts: a missing file is refused with 404 at once, and deleting it
    // during the task does no harm to the restore.
    const content = readFileSync(existingFile(container, fileName));
    const settings = JSON.parse(String(isFull(fileName) ? gunzipSync(content) : content));
    const taskId = tasks.start('container-restore', {
      name: `还原容器 ${container}`,
      milliseconds: 1500,
      // The name comes last, so the settings go to the requested container whatever name the
      // backup holds.
      done: () => containers.run({ ...settings, name: container }),
    });
    return good({ taskId });
  });

  answer('DELETE /backups', ({ query }) => {
    // A missing `fileName` becomes empty and so ends in the 404 of `existingFile`.
    rmSync(existingFile(query.get('container') ?? '', query.get('fileName') ?? ''));
    return good();
  });
};
