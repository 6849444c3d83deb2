import { createReadStream, createWriteStream, mkdirSync, readdirSync, statSync } from 'node:fs';
import { basename, join, posix } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { good, Refusal, type Family } from './routes';

const BUFFER = 1024 * 1024;

/** The node's data folder. Its paths begin with a slash and never lead out of it. */
export const files: Family = ({ answer, root }) => {
  const inRoot = (path: string | null, ...names: string[]) =>
    join(root, posix.normalize(`/${path}`), ...names);

  function found(path: string) {
    const stats = statSync(path, { throwIfNoEntry: false });
    if (!stats) throw new Refusal('文件或文件夹不存在', 404);
    return stats;
  }

  answer('GET /file-list', ({ query }) => {
    const folder = posix.normalize(`/${query.get('path')}`);
    found(inRoot(folder));
    return good(
      readdirSync(inRoot(folder)).map((name) => {
        const stats = found(inRoot(folder, name));
        return {
          name,
          type: stats.isDirectory() ? 'directory' : 'file',
          relativePath: posix.join(folder, name),
          sizeBytes: stats.size,
          modified: stats.mtime.toISOString(),
          permissions: (stats.mode & 0o777).toString(8),
          owner: 'root',
        };
      }),
    );
  });

  answer('GET /file/download', async ({ query, response }) => {
    const path = inRoot(query.get('path'), basename(query.get('name') ?? ''));
    response.writeHead(200, {
      'content-type': 'application/octet-stream',
      'content-length': found(path).size,
      'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(basename(path))}`,
    });
    await pipeline(createReadStream(path, { highWaterMark: BUFFER }), response);
  });

  answer('POST /file/upload', async ({ query, request }) => {
    const folder = inRoot(query.get('path'));
    mkdirSync(folder, { recursive: true });
    const path = join(folder, basename(query.get('name') ?? ''));
    await pipeline(request, createWriteStream(path, { highWaterMark: BUFFER }));
    return good();
  });
};
