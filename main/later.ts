import { ipcMain } from 'electron';
import { later } from '@bridge/later';

/** Requests of families that are still to come answer that they are, instead of hanging. */
export function registerLaterIpc(): void {
  for (const family of Object.values(later))
    for (const [channel, { kind }] of Object.entries(family))
      if (kind === 'request')
        ipcMain.handle(channel, () => {
          throw new Error('尚未实现');
        });
}
