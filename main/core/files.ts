import { mkdir, open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { app } from 'electron';

/** A place in the data folder, userData/data. */
export const dataPath = (...names: string[]) => join(app.getPath('userData'), 'data', ...names);

/** Replaces a file as a whole: readers find the old content or the new, never a part. */
export async function writeFileAtomic(path: string, content: string | Uint8Array): Promise<void> {
  const temporary = `${path}.tmp`;
  await mkdir(join(path, '..'), { recursive: true });
  try {
    const file = await open(temporary, 'w');
    try {
      await file.writeFile(content);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}
