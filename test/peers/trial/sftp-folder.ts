/*
 * Answers SFTP requests from a folder on disk. Paths pass through `folderAt` or `placeOf`, which
 * resolve links in the parent folders and refuse what lies outside the root. Opened files and
 * folder listings are kept under random handles, which the client sends back to read, write or
 * close them. The handlers are wrapped in `answer` or `confirm`, so a failure becomes a status
 * reply instead of an unhandled rejection.
 */
import { randomUUID } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import {
  lstat,
  mkdir,
  open,
  readdir,
  realpath,
  rename,
  rmdir,
  unlink,
  type FileHandle,
} from 'node:fs/promises';
import { basename, dirname, join, sep } from 'node:path';
import ssh, { type FileEntry, type SFTPWrapper } from 'ssh2';

const { OPEN_MODE, STATUS_CODE } = ssh.utils.sftp;
const { O_RDONLY, O_WRONLY, O_CREAT, O_TRUNC, O_NOFOLLOW } = constants;

/** More might not fit into one reply. */
const MOST_ENTRIES = 100;

/**
 * SFTP counts times in seconds and Node in milliseconds, so 1500 becomes 1.5.
 */
const attributesOf = ({ mode, uid, gid, size, atimeMs, mtimeMs }: Stats) => ({
  mode,
  uid,
  gid,
  size,
  atime: atimeMs / 1000,
  mtime: mtimeMs / 1000,
});

/**
 * `lstat` describes a link itself, so a listing reveals nothing about its target.
 */
const entryOf = async (folder: string, filename: string): Promise<FileEntry> => ({
  filename,
  longname: filename,
  attrs: attributesOf(await lstat(join(folder, filename))),
});

/** Serves a folder, given by its real path. Neither dots nor links lead out of it, and nothing removes it. */
export function serveFolder(sftp: SFTPWrapper, root: string): void {
  const files = new Map<string, FileHandle>();
  const listings = new Map<string, FileEntry[]>();

  async function folderAt(place: string): Promise<string> {
    const folder = await realpath(place);
    // The separator matters: with the root `/tmp/a`, the folder `/tmp/ab` would pass a bare prefix
    // test.
    if (folder !== root && !folder.startsWith(root + sep)) throw new Error(`${place} leads out of ${root}`);
    return folder;
  }
  /** What has this path, or may have it, in its real folder. It may be a link, which nobody here follows. */
  async function placeOf(path: string): Promise<string> {
    const place = join(root, path);
    // Only the parent is resolved, so the last part may be missing, as for a new file, or be a
    // link. For `/` the parent lies above the root and is refused, which is why the root can be
    // neither renamed nor removed.
    return join(await folderAt(dirname(place)), basename(place));
  }

  const answer =
    <Args extends unknown[]>(work: (id: number, ...args: Args) => Promise<void>) =>
    (id: number, ...args: Args) =>
      work(id, ...args)
        .catch(({ code }: NodeJS.ErrnoException) =>
          sftp.status(id, code === 'ENOENT' ? STATUS_CODE.NO_SUCH_FILE : STATUS_CODE.FAILURE),
        )
        // A console that has what it wanted ends its connection, and no reply reaches it any more.
        .catch(() => {});
  // For requests whose only reply is success: OK is sent once the work has finished, and a failure
  // takes the path through `answer`.
  const confirm = <Args extends unknown[]>(work: (...args: Args) => Promise<unknown>) =>
    answer<Args>(async (id, ...args) => {
      await work(...args);
      sftp.status(id, STATUS_CODE.OK);
    });
  function keep<Opened>(id: number, opened: Map<string, Opened>, value: Opened): void {
    const handle = randomUUID();
    opened.set(handle, value);
    sftp.handle(id, Buffer.from(handle));
  }
  // An unknown handle gives undefined despite the assertion; its use then throws inside `answer`
  // and the client gets FAILURE.
  const fileOf = (handle: Buffer) => files.get(handle.toString())!;

  const stat = answer(async (id, path: string) =>
    sftp.attrs(id, attributesOf(await lstat(await placeOf(path)))),
  );
  sftp.on('STAT', stat);
  sftp.on('LSTAT', stat);
  sftp.on(
    'OPENDIR',
    answer(async (id, path: string) => {
      const folder = await folderAt(join(root, path));
      const names = await readdir(folder);
      // `readdir` leaves out `..`. It is added except at the root, where it would describe a
      // folder outside.
      if (folder !== root) names.push('..');
      keep(id, listings, await Promise.all(names.map((name) => entryOf(folder, name))));
    }),
  );
  sftp.on(
    'READDIR',
    answer(async (id, handle: Buffer) => {
      // `splice` takes the entries out of the kept listing, so repeated requests move on: 250
      // entries go out as 100, 100 and 50, and the fourth request gets EOF.
      const entries = listings.get(handle.toString())!.splice(0, MOST_ENTRIES);
      if (entries.length) sftp.name(id, entries);
      else sftp.status(id, STATUS_CODE.EOF);
    }),
  );
  sftp.on(
    'OPEN',
    answer(async (id, path: string, flags: number) => {
      // Any opening for writing creates or empties the file and allows no reading. `O_NOFOLLOW`
      // below makes the opening fail if the last part is a link, which `placeOf` does not resolve.
      const mode = flags & OPEN_MODE.WRITE ? O_WRONLY | O_CREAT | O_TRUNC : O_RDONLY;
      keep(id, files, await open(await placeOf(path), mode | O_NOFOLLOW));
    }),
  );
  sftp.on(
    'READ',
    answer(async (id, handle: Buffer, offset: number, length: number) => {
      const { bytesRead, buffer } = await fileOf(handle).read(Buffer.alloc(length), 0, length, offset);
      if (bytesRead) sftp.data(id, buffer.subarray(0, bytesRead));
      else sftp.status(id, STATUS_CODE.EOF);
    }),
  );
  sftp.on(
    'FSTAT',
    answer(async (id, handle: Buffer) => sftp.attrs(id, attributesOf(await fileOf(handle).stat()))),
  );
  sftp.on(
    'WRITE',
    confirm(async (handle: Buffer, offset: number, data: Buffer) =>
      fileOf(handle).write(data, 0, data.length, offset),
    ),
  );
  sftp.on(
    'CLOSE',
    confirm(async (handle: Buffer) => {
      // A handle is in one of the two maps, so both are tried. The file leaves its map before it
      // is closed, so a repeated request cannot close it twice.
      const key = handle.toString();
      listings.delete(key);
      const file = files.get(key);
      files.delete(key);
      await file?.close();
    }),
  );
  sftp.on(
    'MKDIR',
    confirm(async (path: string) => mkdir(await placeOf(path))),
  );
  sftp.on(
    'REMOVE',
    confirm(async (path: string) => unlink(await placeOf(path))),
  );
  sftp.on(
    'RMDIR',
    confirm(async (path: string) => rmdir(await placeOf(path))),
  );
  sftp.on(
    'RENAME',
    // Like many servers, and unlike OpenSSH, it replaces what is there.
    confirm(async (from: string, to: string) => rename(await placeOf(from), await placeOf(to))),
  );
  // A client may disconnect without closing its files, which would leave their descriptors open.
  sftp.on('close', () => files.forEach((file) => void file.close()));
}
