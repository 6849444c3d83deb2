import { app, dialog, powerMonitor, type BrowserWindow, type WebContents } from 'electron';
import { watchPageEnd } from '../core/page-end';

/** By page: what to ask while something in it would be lost with its window. */
const questions = new WeakMap<WebContents, string>();
const watch = watchPageEnd((page) => questions.delete(page));

export function setCloseQuestion(page: WebContents, question: unknown): void {
  watch(page);
  questions.set(page, String(question));
}

/** Whether the operator has quit, and not only closed a window. */
let isQuitting = false;
let mayAsk = true;

/** A quit by a signal or with the session finds nobody who could answer. */
export function followQuits(): void {
  const askNothing = () => void (mayAsk = false);
  // Only macOS has a menu from which the operator quits.
  if (process.platform !== 'darwin') return void app.on('before-quit', askNothing);
  app.on('before-quit', () => (isQuitting = true));
  powerMonitor.on('shutdown', askNothing);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
    process.on(signal, () => {
      askNothing();
      app.quit();
    });
}

/** The main process asks, so that a page that hangs can be closed, too. */
export function askBeforeClosing(window: BrowserWindow): void {
  const page = window.webContents;
  let isAsking = false;
  window.on('close', async (event) => {
    const message = questions.get(page);
    if (!message || !mayAsk) return;
    event.preventDefault();
    const goOn = isQuitting ? () => app.quit() : () => window.close();
    isQuitting = false;
    if (isAsking) return;
    isAsking = true;
    const { response } = await dialog.showMessageBox(window, {
      type: 'warning',
      message,
      buttons: ['确定', '取消'],
      defaultId: 1,
      cancelId: 1,
    });
    isAsking = false;
    if (response !== 0) return;
    questions.delete(page);
    goOn();
  });
}
