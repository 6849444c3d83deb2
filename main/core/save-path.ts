import { lstatSync, mkdirSync } from 'node:fs';
import { join, parse, posix, relative, resolve, sep, win32 } from 'node:path';
import { app } from 'electron';
import type { HttpHeaders } from '@bridge/transport';
import { percentDecoded } from './urls';

/** Names that Windows keeps for devices, whatever follows the first dot. */
const WIN_RESERVED = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i;
// eslint-disable-next-line no-control-regex -- these are what Windows forbids
const WIN_FORBIDDEN = /[<>:"|?*\u0000-\u001f]/g;

/** The last component of a name from outside, as a name that every file system takes. */
export function sanitizeFilename(name: string, platform: NodeJS.Platform = process.platform): string {
  const last = platform === 'win32' ? win32.basename(name).replace(WIN_FORBIDDEN, '_') : posix.basename(name);
  const safe = last.replace(/[\s.]+$/, '') || 'download';
  return WIN_RESERVED.test(safe) ? `_${safe}` : safe;
}

const exists = (path: string) => lstatSync(path, { throwIfNoEntry: false }) !== undefined;

/** The path itself, or with the first number that makes it a new one. */
export function unusedPath(path: string, isTaken = exists): string {
  const { dir, name, ext } = parse(path);
  let unused = path;
  for (let number = 1; isTaken(unused); number++) unused = join(dir, `${name} (${number})${ext}`);
  return unused;
}

/** Paths that a transfer has chosen and not finished; case does not tell files apart everywhere. */
const reserved = new Set<string>();

/**
 * A free path in the downloads folder. It stays the caller's, so that no other transfer gets it, until `pipeToFile`
 * has ended or `releaseSavePath` gives it back.
 */
export function resolveSavePath(name: string): string {
  const downloads = app.getPath('downloads');
  mkdirSync(downloads, { recursive: true });
  const wanted = join(downloads, sanitizeFilename(name));
  const path = unusedPath(wanted, (path) => reserved.has(path.toLowerCase()) || exists(path));
  reserved.add(path.toLowerCase());
  return path;
}

export const releaseSavePath = (path: string): void => void reserved.delete(path.toLowerCase());

/** Creates a new folder for a download in the downloads folder. */
export function createSaveFolder(name: string): string {
  const folder = resolveSavePath(name);
  try {
    mkdirSync(folder);
    return folder;
  } finally {
    releaseSavePath(folder);
  }
}

/**
 * Where a file of a downloaded folder goes; refuses a relative path that would leave the folder. Windows takes fewer
 * names than the servers do, and there as on macOS two names can be one file: write to the `unusedPath`.
 */
export function placeInFolder(folder: string, relativePath: string): string {
  const place = relative(folder, resolve(folder, `.${sep}${relativePath}`));
  if (place === '..' || place.startsWith(`..${sep}`)) throw new Error('检测到路径遍历攻击');
  const names = relativePath.split('/').filter(Boolean);
  if (names.includes('..')) throw new Error('文件路径不能包含 ..');
  return join(
    folder,
    ...(process.platform === 'win32' ? names.map((name) => sanitizeFilename(name)) : names),
  );
}

const asUtf8 = (header: string) => {
  const text = Buffer.from(header, 'latin1').toString('utf8');
  return text.includes('\ufffd') ? header : text;
};

/** The file name that a reply's Content-Disposition gives, or null. */
export function parseFilename(headers: HttpHeaders): string | null {
  // Header texts arrive byte by byte; many servers write the plain name as UTF-8.
  const header = asUtf8(String(headers['content-disposition'] ?? ''));
  const extended = /filename\*\s*=\s*UTF-8''([^;]*)/i.exec(header)?.[1] ?? '';
  const [, quoted, bare] = /filename\s*=\s*(?:"((?:\\.|[^"\\])*)"|([^;]*))/i.exec(header) ?? [];
  const plain = quoted?.replace(/\\(.)/g, '$1') ?? bare?.replaceAll('"', '') ?? '';
  return percentDecoded(extended.trim()) || plain.trim() || null;
}
