import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { gunzipSync, gzipSync } from 'node:zlib';
import { good, Refusal, type Family } from './routes';

const isFull = (fileName: string) => fileName.endsWith('.tar.gz');
const namesIn = (folder: string) => (existsSync(folder) ? readdirSync(folder) : []);

/** Backups are files under /backup/<container>/, as on a real node. They hold only the container's settings. */
export const containerBackups: Family = ({ answer, containers, tasks, root }) => {
  const backupFolder = join(root, 'backup');
  const folderOf = (container: string) => join(backupFolder, basename(container));

  function existingFile(container: string, fileName: string): string {
    const file = join(folderOf(container), basename(fileName));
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
    const backups = (container ? [container] : namesIn(backupFolder)).flatMap(backupsOf);
    return good({ backups: backups.toSorted((a, b) => b.time.localeCompare(a.time)) });
  });

  answer('POST /backups/create', ({ body: { container, type } }) => {
    const settings = JSON.stringify(containers.get(container).settings);
    const stamp = new Date().toISOString().replace(/\D/g, '');
    const taskId = tasks.start('container-backup', {
      name: `备份容器 ${container}`,
      milliseconds: 1500,
      done() {
        const file = join(folderOf(container), `${container}_${stamp}`);
        mkdirSync(folderOf(container), { recursive: true });
        if (type === 'full') writeFileSync(`${file}.tar.gz`, gzipSync(settings));
        else writeFileSync(`${file}.json`, settings);
      },
    });
    return good({ taskId });
  });

  answer('POST /backups/restore', ({ body: { container, fileName } }) => {
    const content = readFileSync(existingFile(container, fileName));
    const settings = JSON.parse(String(isFull(fileName) ? gunzipSync(content) : content));
    const taskId = tasks.start('container-restore', {
      name: `还原容器 ${container}`,
      milliseconds: 1500,
      done: () => containers.run({ ...settings, name: container }),
    });
    return good({ taskId });
  });

  answer('DELETE /backups', ({ query }) => {
    rmSync(existingFile(query.get('container') ?? '', query.get('fileName') ?? ''));
    return good();
  });
};
