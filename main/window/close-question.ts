import { app, dialog, powerMonitor, type BrowserWindow, type WebContents } from 'electron';
import { watchPageEnd } from '../core/page-end';
import { taskManager } from '../task/manager';

/** By page: what in it would be lost with its window. */
const losses = new Map<WebContents, string>();
const watch = watchPageEnd((page) => losses.delete(page));

export function setCloseQuestion(page: WebContents, loss: unknown): void {
  watch(page);
  losses.set(page, String(loss));
}

/** Tasks that the operator has given up. */
const abandoned = new Set<string>();

interface Closing {
  pages: WebContents[];
  /** With it end the tasks of this computer. */
  endsProgram: boolean;
  window?: BrowserWindow;
  goOn: () => void;
}

let mayAsk = true;
let isAsking = false;

async function isApproved(named: string[], window?: BrowserWindow): Promise<boolean> {
  const question = {
    type: 'warning' as const,
    message: `有${named.join('、')}，确定要关闭吗？`,
    buttons: ['确定', '取消'],
    defaultId: 1,
    cancelId: 1,
  };
  const answer = window ? dialog.showMessageBox(window, question) : dialog.showMessageBox(question);
  return (await answer).response === 0;
}

async function ask({ pages, window, goOn }: Closing, inPages: string[], tasks: string[]): Promise<void> {
  isAsking = true;
  const named = tasks.length ? [...inPages, '未完成的任务（会中断）'] : inPages;
  // Where nobody can be asked, a task does not hold the window.
  const goesOn = await isApproved(named, window).catch(() => !inPages.length);
  isAsking = false;
  if (!goesOn) return;
  for (const page of pages) losses.delete(page);
  for (const id of tasks) abandoned.add(id);
  goOn();
}

/** Returns whether the closing is held for a question. It goes on when the operator agrees. */
function asksFirst(closing: Closing): boolean {
  const inPages = closing.pages.map((page) => losses.get(page) ?? '').filter(Boolean);
  const unfinished = closing.endsProgram ? taskManager.getUnfinished() : [];
  const tasks = unfinished.filter((id) => !abandoned.has(id));
  if (!mayAsk || (!inPages.length && !tasks.length)) return false;
  if (!isAsking) void ask(closing, inPages, tasks);
  return true;
}

/** A quit by a signal or with the session finds nobody who could answer. */
export function followQuits(): void {
  const askNothing = () => void (mayAsk = false);
  // Only macOS has a menu from which the operator quits.
  if (process.platform !== 'darwin') return void app.on('before-quit', askNothing);
  app.on('before-quit', (event) => {
    const closing = { pages: [...losses.keys()], endsProgram: true, goOn: () => app.quit() };
    if (asksFirst(closing)) event.preventDefault();
  });
  powerMonitor.on('shutdown', askNothing);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
    process.on(signal, () => {
      askNothing();
      app.quit();
    });
}

/** The main process asks, so that a page that hangs can be closed, too. */
export function askBeforeClosing(window: BrowserWindow, isMain: boolean): void {
  const page = window.webContents;
  // On macOS the program outlives its windows.
  const endsProgram = isMain && process.platform !== 'darwin';
  window.on('close', (event) => {
    const closing = { pages: [page], endsProgram, window, goOn: () => window.close() };
    if (asksFirst(closing)) event.preventDefault();
  });
}
