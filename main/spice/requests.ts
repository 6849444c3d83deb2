import { handle, handleFrom, listen } from '../core/ipc';
import { handleSpiceInput, markSpiceRendererReady, openSpiceConsole, spiceControl } from './console';

export function registerSpiceIpc(): void {
  handle('spice:open', openSpiceConsole);
  listen('spice:ready', markSpiceRendererReady);
  listen('spice:input', handleSpiceInput);
  handleFrom('spice:ctl', spiceControl);
}
