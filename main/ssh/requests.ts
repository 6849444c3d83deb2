import { task } from '@bridge/task';
import { sshTermWindow } from '@bridge/window';
import { handle } from '../core/ipc';
import { createSshTask } from './task';
import { openSshTerminalWindow } from './terminal-window';

export function registerSshIpc(): void {
  handle(task.taskCreateSsh, createSshTask);
  handle(sshTermWindow.sshTermWindowOpen, openSshTerminalWindow);
}
