/*
 * Serves the data folder directly: listing, reading, uploading and changing files, with each
 * change finished before its reply. The handlers turn path and name into a place under `root` and
 * then use Node's file functions on it. Apart from the disk, the state they share is `owners`,
 * which the permission route fills and the listing reads. `read` and `change` differ in the reply
 * field that carries a refusal; image and download write to the response themselves.
 */
import {
  chmodSync,
  createReadStream,
  createWriteStream,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
  type Stats,
} from 'node:fs';
import { basename, extname, join, posix } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { existingIn, placeIn, refusingIn, statsOf } from './data-root';
import { good, Refusal, type Answer, type Family } from './routes';

const BUFFER = 1024 * 1024;
const MOST_CHECKED = 300;

const IMAGE_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.svg': 'image/svg+xml',
  '.tiff': 'image/tiff',
};

/**
 * The order decides: a folder called "a.zip" is a directory, and a script "run.js" with the
 * execute bit is still text. The mode counts when the name has told nothing, and then just the
 * owner's execute bit.
 */
function typeOf(name: string, stats: Stats): string {
  if (stats.isDirectory()) return 'directory';
  if (IMAGE_TYPES[extname(name).toLowerCase()]) return 'image';
  if (/\.(zip|tar|tar\.gz|tgz)$/i.test(name)) return 'archive';
  if (/\.(txt|md|html|css|js|json|conf|log)$/i.test(name)) return 'text';
  return stats.mode & 0o100 ? 'executable' : 'file';
}

/**
 * The Swedish locale writes times as "2026-01-02 03:04:05". The mask drops the file type bits, so
 * mode 0o100644 becomes "644".
 */
const infoOf = (stats: Stats) => ({
  modified: stats.mtime.toLocaleString('sv'),
  permissions: (stats.mode & 0o777).toString(8),
});

/** The node's data folder: reading it, and the changes that are done when the reply comes. */
export const files: Family = ({ answer, root }) => {
  /** Real owners would need root. */
  const owners = new Map<string, string>();
  const asked = (query: URLSearchParams) => placeIn(root, query.get('path'), query.get('name'));
  // The field depends on the status here: below 300 the refusal's text goes into "message",
  // otherwise into "error".
  const read = (route: string, does: Answer) =>
    answer(
      route,
      refusingIn((status) => (status < 300 ? 'message' : 'error'), does),
    );
  const change = (route: string, does: Answer) => answer(route, refusingIn('error', does));

  // Resolves a place for something new. A blank name or one with a slash gets 400 before the disk
  // is looked at, and a taken name is refused, so create and rename do not overwrite.
  function free(path: string, name: string): string {
    if (!name.trim() || name.includes('/')) throw new Refusal('名称不合法', 400);
    const place = placeIn(root, path, name);
    if (existsSync(place)) throw new Refusal('同名文件或文件夹已存在');
    return place;
  }

  read('GET /file-list', ({ query }) => {
    const folder = asked(query);
    if (!statsOf(folder).isDirectory()) throw new Refusal('该路径不是文件夹');
    return good(
      // A name may be no UTF-8; the reply cannot say what it is.
      readdirSync(folder, 'buffer').map((bytes) => {
        const name = bytes.toString();
        // Uses the raw bytes, because `name` has replacement characters where they were no UTF-8
        // and would then point to no file. `join` takes strings, hence the concatenation.
        const stats = statsOf(Buffer.concat([Buffer.from(`${folder}/`), bytes]));
        return {
          name,
          type: typeOf(name, stats),
          relativePath: posix.join('/', query.get('path') ?? '', name),
          sizeBytes: stats.size,
          ...infoOf(stats),
          owner: owners.get(join(folder, name)) ?? 'root',
        };
      }),
    );
  });

  read('GET /text', ({ query }) => {
    const info = infoOf(statsOf(asked(query)));
    return good({ content: readFileSync(asked(query), 'utf8'), info });
  });

  answer(
    'POST /text',
    refusingIn('message', ({ body }) => {
      writeFileSync(existingIn(root, body.path, body.name), body.content);
      return good();
    }),
  );

  answer(
    'GET /image',
    refusingIn('message', ({ query, response }) => {
      const place = asked(query);
      // The type must be settled before `writeHead`: once the headers are out, a refusal could no
      // longer change the status.
      const type = IMAGE_TYPES[extname(place).toLowerCase()];
      if (!type) throw new Refusal('不支持的图片格式');
      response.writeHead(200, { 'content-type': type, 'content-length': statsOf(place).size });
      response.end(readFileSync(place));
    }),
  );

  // Streams the file in chunks of up to 1 MiB, so its size does not matter for memory. The encoded
  // `filename*` form lets the header carry names outside ASCII.
  answer('GET /file/download', async ({ query, response }) => {
    const place = asked(query);
    response.writeHead(200, {
      'content-type': 'application/octet-stream',
      'content-length': statsOf(place).size,
      'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(basename(place))}`,
    });
    await pipeline(createReadStream(place, { highWaterMark: BUFFER }), response);
  });

  change('POST /file/upload', async ({ query, request }) => {
    // Makes the parent folders first, since the write stream creates the file but no folders. An
    // existing file is overwritten.
    mkdirSync(placeIn(root, query.get('path')), { recursive: true });
    await pipeline(request, createWriteStream(asked(query), { highWaterMark: BUFFER }));
    return good();
  });

  change('POST /file/upload/check', ({ body }) => {
    const wanted: { name: string; path: string }[] = body.files;
    // 300 files pass, 301 are refused.
    if (wanted.length > MOST_CHECKED) throw new Refusal('一次检测的文件过多', 400);
    return good(
      wanted.map(({ name, path }) => ({ name, path, exists: existsSync(placeIn(root, path, name)) })),
    );
  });

  change('POST /file/create', ({ body }) => {
    // `free` runs before anything is written, so a refusal leaves the disk as it was. A type other
    // than "folder" makes an empty file.
    if (body.type === 'folder') mkdirSync(free(body.path, body.name));
    else writeFileSync(free(body.path, body.name), '');
    return good();
  });

  change('POST /file/rename', ({ body }) => {
    // Both ends use the same `path`, so an item changes its name but not its folder. Its own
    // present name counts as taken.
    renameSync(existingIn(root, body.path, body.name), free(body.path, body.newName));
    return good();
  });

  change('POST /file/delete', ({ body }) => {
    // Without `recursive`, `rmSync` throws on a folder, so a folder goes only if the request calls
    // it one.
    rmSync(existingIn(root, body.path, body.name), { recursive: body.type === 'folder' });
    return good();
  });

  change('POST /file/permission', ({ body }) => {
    const place = existingIn(root, body.path, body.name);
    const inside = body.recursive ? readdirSync(place, { recursive: true, encoding: 'utf8' }) : [];
    // The listing has a folder before its entries; reversed, the entries come first and `place`
    // last. Otherwise a mode without the execute bit could shut a folder before the items below it
    // were reached.
    for (const each of [...inside.map((name) => join(place, name)).reverse(), place]) {
      chmodSync(each, body.mode);
      // Just remembered under the full path, for the listing to show; the disk's owner stays the
      // same.
      owners.set(each, body.owner);
    }
    return good();
  });
};
