import { spice } from '@bridge/spice';
import { handle, handleFrom, listen } from '../core/ipc';
import { handleSpiceInput, markSpiceRendererReady, openSpiceConsole, spiceControl } from './console';

export function registerSpiceIpc(): void {
  handle(spice.spiceOpen, openSpiceConsole);
  listen(spice.spiceReady, markSpiceRendererReady);
  listen(spice.spiceSendInput, handleSpiceInput);
  handleFrom(spice.spiceCtl, spiceControl);
}
