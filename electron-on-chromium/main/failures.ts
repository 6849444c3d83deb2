import { app } from './app';
import { dialog } from './dialog';

// Electron keeps a running application alive through a fault in the main process; Node alone would end it.
process.on('uncaughtException', (error) => {
  if (process.listenerCount('uncaughtException') > 1) return;
  if (app.isReady())
    return dialog.showErrorBox('A JavaScript error occurred in the main process', error.stack ?? '');
  console.error(error);
  process.exit(1);
});
process.on('unhandledRejection', (reason) => {
  if (process.listenerCount('unhandledRejection') === 1)
    console.error('A promise was rejected and not handled:', reason);
});
