import { ipcMain } from 'electron';
import { ai, webSearch } from '@bridge/ai';
import { listen } from '../ipc';

function registerSoon(family: Record<string, { kind: string }>): void {
  for (const [channel, { kind }] of Object.entries(family))
    if (kind === 'request')
      ipcMain.handle(channel, () => {
        throw new Error('尚未实现');
      });
}

export function registerAiIpc(): void {
  registerSoon(ai);
  listen('ai:chat:cancel', () => {});
}

export const registerWebSearchIpc = () => registerSoon(webSearch);
