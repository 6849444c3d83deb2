/*
 * Lists, makes, restores and deletes database dumps, with the folders on disk as the sole record
 * of which exist. Each route goes through `folderOf`, which refuses an unknown container, database
 * or source before a file is touched. Making and restoring reply with a task, listing and deleting
 * act at once.
 */
import { existsSync, mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { recordOf } from './databases';
import { good, Refusal, type Call, type Family } from './routes';

const DATABASE = '/dbmanage/:engine/:container/databases/:db';

/** The dumps of MySQL and PostgreSQL, as files in the node's data folder, where the file manager sees them too. */
export const databaseBackups: Family = ({ answer, databaseServers, tasks, root }) => {
  let dumps = 0;

  function folderOf({ container = '', db }: Call['params'], source: string | null): string {
    const { dbName } = recordOf(databaseServers.get(container), db);
    if (source !== 'self' && source !== 'import') throw new Refusal(`备份来源无效: ${source}`, 400);
    // Own dumps have a folder per database, while imported ones share one per container. Encoding
    // keeps a name such as "a/b" a single folder, "db-a%2Fb".
    const folder = join(
      root,
      container,
      'backup',
      source === 'self' ? `db-${encodeURIComponent(dbName)}` : source,
    );
    // Created even for a mere listing, as `readdirSync` throws on a missing folder.
    mkdirSync(folder, { recursive: true });
    return folder;
  }

  const filesIn = (folder: string) =>
    readdirSync(folder)
      .filter((name) => /\.sql(\.gz)?$/.test(name))
      .map((name) => {
        const { size, mtime } = statSync(join(folder, name));
        return { name, size, mtime };
      })
      .toSorted((a, b) => b.mtime.getTime() - a.mtime.getTime());

  function existingFile(params: Call['params'], source: string | null, fileName: string | null): string {
    const file = join(folderOf(params, source), fileName ?? '');
    // An empty name needs its own check: it joins to the folder itself, which exists.
    if (!fileName || fileName.includes('/') || !existsSync(file)) throw new Refusal('备份文件不存在', 404);
    return file;
  }

  answer(`GET ${DATABASE}/backups`, ({ params }) =>
    good({ self: filesIn(folderOf(params, 'self')), upload: filesIn(folderOf(params, 'import')) }),
  );

  answer(`POST ${DATABASE}/backup`, ({ params }) => {
    const moment = new Date().toISOString().slice(0, 19).replace(/\D/g, '');
    // The counter keeps two dumps of the same second apart. The path is fixed now, but the file
    // appears when the task is done.
    const file = join(folderOf(params, 'self'), `${moment}-${++dumps}.sql.gz`);
    const taskId = tasks.start(`${params.engine}-backup`, {
      name: `备份数据库 ${params.db}`,
      milliseconds: 1000,
      done: () => writeFileSync(file, gzipSync(`-- ${params.db}\n`)),
    });
    return good({ taskId });
  });

  answer(`POST ${DATABASE}/restore`, ({ params, body }) => {
    // Called for its refusal alone, so a missing file fails the request and not the task.
    existingFile(params, body.source, body.fileName);
    const taskId = tasks.start(`${params.engine}-restore`, {
      name: `还原数据库 ${params.db}`,
      milliseconds: 1000,
    });
    return good({ taskId });
  });

  answer(`DELETE ${DATABASE}/backups`, ({ params, query }) => {
    rmSync(existingFile(params, query.get('source'), query.get('fileName')));
    return good();
  });
};
