import {
  appendFileSync,
  chmodSync,
  closeSync,
  fstatSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  truncateSync,
  writeSync,
} from 'node:fs';
import { mkdir, open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { app } from 'electron';

/** A place in the data folder, userData/data. */
export const dataPath = (...names: string[]) => join(app.getPath('userData'), 'data', ...names);

/** The mode of a file that other users of the computer cannot read. */
export const PRIVATE_FILE = 0o600;
const PRIVATE_FOLDER = 0o700;

/**
 * Closes the profile to other users of the computer, also one that an earlier version left open. Encryption does not
 * keep them out: they can read the machine's id too.
 */
export function makeProfilePrivate(): void {
  mkdirSync(dataPath(), { recursive: true });
  for (const folder of [app.getPath('userData'), dataPath()]) chmodSync(folder, PRIVATE_FOLDER);
  for (const entry of readdirSync(dataPath(), { withFileTypes: true }))
    if (entry.isFile()) chmodSync(dataPath(entry.name), PRIVATE_FILE);
}

const HELD_PATIENCE = 1000;

/** On Windows a virus scanner or a backup holds a file for a moment, and nobody can open or rename it meanwhile. */
const isHeld = (error: unknown) =>
  ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');

/** Tries again for a second while another program holds the file. */
export async function retryWhileHeld<Result>(work: () => Result | Promise<Result>): Promise<Result> {
  const until = Date.now() + HELD_PATIENCE;
  for (;;) {
    try {
      return await work();
    } catch (error) {
      if (!isHeld(error) || Date.now() > until) throw error;
      await pause(20);
    }
  }
}

/** The same for who cannot wait in any other way. */
function retryWhileHeldSync(work: () => void): void {
  const until = Date.now() + HELD_PATIENCE;
  for (;;) {
    try {
      return work();
    } catch (error) {
      if (!isHeld(error) || Date.now() > until) throw error;
    }
  }
}

/** Whether a file holds exactly these bytes. In pieces, as the comparison is quick, but the memory for a copy is not. */
export function holdsExactly(path: string, content: Uint8Array): boolean {
  const file = openSync(path, 'r');
  try {
    const piece = Buffer.allocUnsafe(2 ** 20);
    for (let read = 0; ;) {
      const length = readSync(file, piece);
      if (!length) return read === content.length;
      if (!piece.subarray(0, length).equals(content.subarray(read, read + length))) return false;
      read += length;
    }
  } finally {
    closeSync(file);
  }
}

/** Until its folder is synced, a power cut takes a new name back. Windows has no such call, and some drives refuse it. */
function keepRename(path: string): void {
  if (process.platform === 'win32') return;
  try {
    const folder = openSync(join(path, '..'), 'r');
    try {
      fsyncSync(folder);
    } finally {
      closeSync(folder);
    }
  } catch {
    // The file is replaced already.
  }
}

/** Replaces a file as a whole: readers find the old content or the new, never a part. */
export async function writeFileAtomic(path: string, content: string | Uint8Array): Promise<void> {
  const temporary = `${path}.tmp`;
  await mkdir(join(path, '..'), { recursive: true });
  try {
    const file = await open(temporary, 'w', PRIVATE_FILE);
    try {
      await file.writeFile(content);
      await file.sync();
    } finally {
      await file.close();
    }
    await retryWhileHeld(() => rename(temporary, path));
    keepRename(path);
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

/** The same for who cannot wait. `check` throws where the present file has to stay. */
export function writeFileAtomicSync(path: string, content: Uint8Array, check = () => {}): void {
  const temporary = `${path}.${process.pid}.tmp`;
  const file = openSync(temporary, 'w', PRIVATE_FILE);
  try {
    try {
      for (let written = 0; written < content.length;) written += writeSync(file, content, written);
      // Without this a power cut can leave the new name on an empty file.
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    retryWhileHeldSync(() => {
      check();
      renameSync(temporary, path);
    });
    keepRename(path);
  } catch (error) {
    // It may hold in the clear what the file that stays holds encrypted.
    rmSync(temporary, { force: true });
    throw error;
  }
}

/** The lines of a file that the operator may edit. Only a file that does not exist counts as empty. */
export function readLines(path: string): string[] {
  try {
    return readFileSync(path, 'utf8').split('\n');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}

/** Adds a line to such a file, also when an editor left its last line open. A full disk leaves no part of it there. */
export function appendLine(path: string, line: string): void {
  mkdirSync(join(path, '..'), { recursive: true });
  const lineBreak = readLines(path).at(-1) ? '\n' : '';
  const file = openSync(path, 'a', PRIVATE_FILE);
  const { size } = fstatSync(file);
  try {
    appendFileSync(file, `${lineBreak}${line}\n`);
  } catch (error) {
    truncateSync(path, size);
    throw error;
  } finally {
    closeSync(file);
  }
}

/** Puts another text in the place of a line of such a file, counted from 1. */
export function replaceLine(path: string, number: number, line: string): void {
  const lines = readLines(path);
  lines[number - 1] = line;
  writeFileAtomicSync(path, Buffer.from(lines.join('\n')));
}
