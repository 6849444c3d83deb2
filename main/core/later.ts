import { ipcMain } from 'electron';
import type { Channel } from '@bridge/declare';

/** Registers a family that is still to come: its requests answer that they are, instead of hanging. */
export const notYet = (family: Record<string, Channel>) => (): void => {
  for (const [channel, { kind }] of Object.entries(family))
    if (kind === 'request')
      ipcMain.handle(channel, () => {
        throw new Error('尚未实现');
      });
};
