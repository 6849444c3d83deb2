import type { EventEmitter } from 'node:events';
import type { DevTools } from '../chromium/devtools';

/** Of Electron's `console-message` event, the text alone. */
export function emitConsoleMessages(contents: EventEmitter, devtools: DevTools) {
  devtools.on('Runtime.consoleAPICalled', ({ args }) => {
    const message = args.map(({ value, description }) => description ?? value).join(' ');
    contents.emit('console-message', { message });
  });
}

/** As Electron does when ELECTRON_ENABLE_LOGGING is set: what pages write to their console goes to the terminal. */
export async function writeConsole(devtools: DevTools) {
  devtools.on('Runtime.consoleAPICalled', ({ type, args }) => {
    console.error(`[page ${type}]`, ...args.map(({ value, description }) => value ?? description));
  });
  devtools.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text, url } }) => {
    console.error('[page error]', exception?.description ?? text, url ?? '');
  });
  devtools.on('Log.entryAdded', ({ entry }) =>
    console.error(`[page ${entry.level}]`, entry.text, entry.url ?? ''),
  );
  await Promise.all([devtools.send('Runtime.enable'), devtools.send('Log.enable')]);
}
