/*
 * Tests when a question holds up the closing of a window or a quit, with Electron stubbed and
 * event emitters in place of window, page and app. start sets the platform, connects the module to
 * these emitters and returns functions that emit close or before-quit. An event that nobody
 * prevented is noted in ended, so tests compare the questions asked with what really ended.
 */
import { EventEmitter } from 'node:events';
import { app, dialog, type BrowserWindow, type WebContents } from 'electron';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { taskManager } from '../task/manager';

vi.mock('electron', () => import('../../test/electron-stub'));

const { platform } = process;
const ask = vi.fn<(question: { message: string }) => Promise<{ response: number }>>();
let quits: EventEmitter;
beforeEach(() => {
  // The module keeps its losses and flags at module level, so each test begins with a new copy. A
  // second start within one test shares that copy.
  vi.resetModules();
  quits = new EventEmitter();
  vi.mocked(app.on).mockImplementation((name, listener) => quits.on(name, listener) as never);
  Object.assign(dialog, {
    // The window comes first only when there is one; the question is the last argument either way.
    showMessageBox: (...args: unknown[]) => ask(args.at(-1) as { message: string }),
  });
  ask.mockReset().mockResolvedValue({ response: 0 });
});
afterEach(() => {
  taskManager._tasks.clear();
  Object.defineProperty(process, 'platform', { value: platform });
});

/** A window and a program that end when nothing holds them. */
async function start(system: NodeJS.Platform, isMain = true) {
  Object.defineProperty(process, 'platform', { value: system });
  // After the reset the module would load a task manager of its own and miss the tasks that are
  // added here.
  vi.doMock('../task/manager', () => ({ taskManager }));
  const { askBeforeClosing, followQuits, setCloseQuestion } = await import('./close-question');
  const ended: string[] = [];
  const end = (what: string, source: EventEmitter, event: string) => () => {
    const preventDefault = vi.fn();
    source.emit(event, { preventDefault });
    if (!preventDefault.mock.calls.length) ended.push(what);
  };
  const page = new EventEmitter() as WebContents;
  const window = Object.assign(new EventEmitter(), { webContents: page });
  const close = end('window', window, 'close');
  const quit = end('program', quits, 'before-quit');
  // After a yes the module calls window.close or app.quit itself. Both lead back to the same
  // emitters, so the repeated event must now pass.
  Object.assign(window, { close });
  vi.mocked(app.quit).mockImplementation(quit);
  followQuits();
  askBeforeClosing(window as unknown as BrowserWindow, isMain);
  return { close, quit, ended, lose: (what: string) => setCloseQuestion(page, what) };
}

const EDIT = '未保存的修改';
const addTask = () => taskManager.createTask('上传', 'sftp-upload', {});
/**
 * Promise callbacks run before setImmediate, so the answer has taken effect by then.
 */
const settle = () => new Promise(setImmediate);

test.each([
  ['linux', 'close', EDIT, true, `有${EDIT}、未完成的任务（会中断），确定要关闭吗？`],
  ['win32', 'close', '', true, '有未完成的任务（会中断），确定要关闭吗？'],
  ['win32', 'close', '', false, undefined],
  // The program goes on without its window.
  ['darwin', 'close', '', true, undefined],
  ['darwin', 'quit', EDIT, true, `有${EDIT}、未完成的任务（会中断），确定要关闭吗？`],
  // By a signal or with the session.
  ['linux', 'quit', EDIT, true, undefined],
] as const)(
  'on %s, a %s over "%s" and a task (%s) asks once: %s',
  async (system, way, loss, hasTask, message) => {
    const program = await start(system);
    program.lose(loss);
    if (hasTask) addTask();
    program[way]();
    // The second try meets a question that is still open and must not raise another. Where nothing
    // is asked, both tries end something, hence toContain below.
    program[way]();
    await settle();
    expect(ask.mock.calls.map(([question]) => question.message)).toEqual(message ? [message] : []);
    expect(program.ended).toContain(way === 'close' ? 'window' : 'program');
  },
);

test('who says no keeps the window, and is asked again', async () => {
  const program = await start('linux');
  addTask();
  // 1 is the index of the cancel button.
  ask.mockResolvedValue({ response: 1 });
  for (let press = 0; press < 2; press++) {
    program.close();
    await settle();
  }
  expect([ask.mock.calls.length, program.ended]).toEqual([2, []]);
});

test('another window closes over a running task, and so does the main one where nobody can be asked', async () => {
  addTask();
  // A window that is not the main one does not end the program, so the task does not count and the
  // close passes at once.
  const other = await start('linux', false);
  other.close();
  expect(other.ended).toEqual(['window']);
  ask.mockRejectedValue(new Error('没有可以显示对话框的桌面'));
  const main = await start('linux');
  main.close();
  await settle();
  expect(main.ended).toEqual(['window']);
  // The failed dialog let a mere task go, but an unsaved edit holds the window, so the list does
  // not grow.
  main.lose(EDIT);
  main.close();
  await settle();
  expect(main.ended).toEqual(['window']);
});
