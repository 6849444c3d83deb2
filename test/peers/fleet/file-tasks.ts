/*
 * Registers routes that change the data folder in two stages. While the request is open, `prepare`
 * resolves paths and may refuse; the closure it returns does the disk work when the task ends. The
 * reply carries the task's id, so what fails in the closure comes too late for that reply. Paths
 * are settled in the first stage, but whether a copy, move or download target exists is looked up
 * in the second.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, parse } from 'node:path';
import { existingIn, placeIn, refusingIn } from './data-root';
import { good, Refusal, type Call, type Family } from './routes';

const MILLISECONDS = 1000;

/**
 * Blocks until the program ends and throws if it exits with an error. The arguments go without a
 * shell, so spaces or quotes in file names need no escaping.
 */
const run = (folder: string, program: string, ...args: string[]) =>
  void execFileSync(program, args, {
    cwd: folder,
    stdio: 'pipe',
    env: { ...process.env, LC_ALL: 'C.UTF-8' },
  });

/** The changes of the node's data folder that run as tasks. */
export const fileTasks: Family = ({ answer, root, tasks }) => {
  /** `prepare` may refuse the request; what it returns runs at the task's end. */
  function task(
    route: string,
    type: string,
    prepare: (body: Call['body']) => Promise<() => void> | (() => void),
  ) {
    // `prepare` is awaited before `tasks.start` is called, so a refused request leaves no task
    // behind.
    answer(
      route,
      refusingIn('error', async ({ body }) =>
        good({ taskId: tasks.start(type, { milliseconds: MILLISECONDS, done: await prepare(body) }) }),
      ),
    );
  }

  const existingItems = (items: { path: string; name: string }[]) =>
    items.map(({ path, name }) => existingIn(root, path, name));

  task('POST /file/compress', 'file-compress', ({ path, name, format }) => {
    const source = existingIn(root, path);
    // `basename` drops folders from the wanted name, which puts the archive beside its source:
    // "x/site" with "zip" gives "site.zip".
    const archive = join(dirname(source), `${basename(name)}.${format}`);
    return () => {
      // zip adds to an archive that exists, so entries of an older one would survive without this.
      rmSync(archive, { force: true });
      if (format === 'zip') run(dirname(source), 'zip', '-qr', archive, `./${basename(source)}`);
      else run(dirname(source), 'tar', '-czf', archive, `./${basename(source)}`);
    };
  });

  task('POST /file/extract', 'file-extract', ({ path }) => {
    const archive = existingIn(root, path);
    if (!/\.(zip|tar|tar\.gz|tgz)$/i.test(archive)) throw new Refusal('不支持的压缩格式');
    // Both parts of ".tar.gz" go: "v1.2.tar.gz" unpacks into "v1.2", and "site.zip" into "site".
    const folder = archive.replace(/\.(tar\.gz|[^.]+)$/i, '');
    return () => {
      mkdirSync(folder, { recursive: true });
      if (/\.zip$/i.test(archive)) run(folder, 'unzip', '-qo', archive);
      else run(folder, 'tar', '-xf', archive);
    };
  });

  for (const operation of ['copy', 'move'])
    task(`POST /file/${operation}`, `file-${operation}`, ({ items, destination, overwrite }) => {
      const sources = existingItems(items);
      const folder = existingIn(root, destination);
      // The added slashes compare whole path parts, so "/a/b" may go to "/a/bc" but not to
      // "/a/b/c". A source that already lies in the folder must be refused too: its target would
      // be itself, and the removal below would delete it before the copy.
      if (sources.some((source) => `${folder}/`.startsWith(`${source}/`) || dirname(source) === folder))
        throw new Refusal('目标位置与来源相同');
      return () => {
        for (const source of sources) {
          const target = join(folder, basename(source));
          if (existsSync(target) && !overwrite) continue;
          // Clears the old target first, so a copied folder replaces it and does not merge with
          // it.
          rmSync(target, { recursive: true, force: true });
          if (operation === 'move') renameSync(source, target);
          else cpSync(source, target, { recursive: true });
        }
      };
    });

  task('POST /file/delete-batch', 'file-delete', ({ items }) => {
    const places = existingItems(items);
    return () => places.forEach((place) => rmSync(place, { recursive: true }));
  });

  task('POST /file/download-remote', 'file-download', async ({ url, filename }) => {
    // A failed connection and an error status end in the same refusal. The whole body is in memory
    // before the task starts.
    const reply = await fetch(url).catch(() => undefined);
    if (!reply?.ok) throw new Refusal('无法访问下载链接');
    const bytes = Buffer.from(await reply.arrayBuffer());
    const { name, ext } = parse(
      filename ?? (decodeURIComponent(basename(new URL(url).pathname)) || 'download'),
    );
    // Count 0 adds no suffix: "a.pdf", then "a_1.pdf", "a_2.pdf".
    const placeOf = (count: number) => placeIn(root, '远程下载', `${name}${count ? `_${count}` : ''}${ext}`);
    return () => {
      mkdirSync(placeIn(root, '远程下载'), { recursive: true });
      let count = 0;
      while (existsSync(placeOf(count))) count++;
      writeFileSync(placeOf(count), bytes);
    };
  });
};
