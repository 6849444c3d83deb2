import { statSync, type PathLike } from 'node:fs';
import { basename, join, posix } from 'node:path';
import { Refusal, type Answer } from './routes';

/** The place of a path under a node's data folder, which no path leads out of. */
export const placeIn = (root: string, path: string | null, name: string | null = '') =>
  join(root, posix.normalize(`/${path}/${basename(name ?? '')}`)).replace(/\/$/, '');

export function statsOf(place: PathLike) {
  const stats = statSync(place, { throwIfNoEntry: false });
  if (!stats) throw new Refusal('文件或文件夹不存在', 404);
  return stats;
}

export function existingIn(root: string, path: string, name?: string): string {
  const place = placeIn(root, path, name);
  statsOf(place);
  return place;
}

/** A route whose refusals have their reason in one field only. */
export const refusingIn =
  (field: 'message' | 'error' | ((status: number) => 'message' | 'error'), answer: Answer): Answer =>
  async (call) => {
    try {
      return await answer(call);
    } catch (error) {
      if (call.response.headersSent) throw error;
      const status = error instanceof Refusal ? error.status : 500;
      const reason = { [typeof field === 'string' ? field : field(status)]: (error as Error).message };
      call.response.writeHead(status, { 'content-type': 'application/json; charset=utf-8' });
      call.response.end(JSON.stringify({ success: false, ...reason }));
    }
  };
