import { handle } from '../core/ipc';
import { createSshTask } from './task';
import { openSshTerminalWindow } from './terminal-window';

export function registerSshIpc(): void {
  handle('task:createSsh', createSshTask);
  handle('ssh:term-window:open', openSshTerminalWindow);
}
