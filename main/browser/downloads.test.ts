/*
 * Plays the session's part for the download list: a fake Download announces itself as the platform
 * would, and the tests then let it progress, end or break off. What the list says is read through
 * the same requests a window uses, and the files are real. The module is attached once and keeps
 * its records from test to test, so finished ones are cleared before each test and a test has to
 * end the downloads it starts.
 */
import { EventEmitter } from 'node:events';
import { existsSync, writeFileSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import { app, type Session, type WebContents } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { request, send } from '../../test/request';
import { attachBrowserDownloads, browserDownloadCompletedPaths, onDownloadsChanged } from './downloads';
import { rememberOpened, takePress, watchPresses } from './presses';

vi.mock('electron', () => import('../../test/electron-stub'));

/** A download as the session hands it over: it writes where it is told. */
class Download extends EventEmitter {
  path = '';
  received = 0;
  paused = false;
  refused = false;
  /**
   * Being created is being offered: the listeners run during emit, so path and refused are settled
   * by the time the constructor returns.
   */
  constructor(
    readonly name: string,
    readonly hasUserGesture = () => true,
    page = {},
  ) {
    super();
    session.emit('will-download', { preventDefault: () => (this.refused = true) }, this, page);
  }
  getURLChain = () => [`https://files.example/to/${this.name}`, this.getURL()];
  getFilename = () => this.name;
  getURL = () => `https://files.example/${this.name}`;
  getTotalBytes = () => 100;
  getReceivedBytes = () => this.received;
  isPaused = () => this.paused;
  setSavePath(path: string) {
    this.path = path;
    // Leaves a partial file behind, for the tests that expect it to be removed. Without a folder
    // nothing is written.
    if (existsSync(dirname(path))) writeFileSync(path, 'part');
  }
  cancel = () => this.emit('done', {}, 'cancelled');
  complete = () => this.emit('done', {}, 'completed');
}

const session = new EventEmitter();
const onRefused = vi.fn();
attachBrowserDownloads(session as Session, { onRefused });
const list = () => request('browserDownloadList');
const states = async () => (await list()).map(({ filename, state }) => `${filename} ${state}`);

// Clears finished downloads alone; one still active would show up in the next test's list.
beforeEach(() => send('browserDownloadClear'));

test('keeps every active download and the twenty newest finished ones', async () => {
  const active = new Download('first.iso');
  const finished = Array.from({ length: 25 }, (_, index) => new Download(`${index}.txt`));
  // They finish in the reverse order of their start, which shows that age goes by the start: 24
  // down to 5 fill the twenty places, and from 4 on each one drops out as soon as it finishes.
  finished.toReversed().forEach((download) => download.complete());
  expect((await list()).map(({ filename }) => filename)).toEqual([
    ...finished
      .slice(5)
      .map(({ name }) => name)
      .reverse(),
    'first.iso',
  ]);
  expect(browserDownloadCompletedPaths()).not.toContain(finished[4]!.path);

  send('browserDownloadClear');
  expect(await states()).toEqual(['first.iso progressing']);
  // Ended here so that the next clearing can remove it.
  active.complete();
});

test('saves downloads of one name side by side, under the downloads folder', () => {
  // An empty name falls back to 'download', and the folders in the last name are cut off, which
  // makes it a third a.tar.gz. The number goes before the last extension.
  const downloads = ['', 'a.tar.gz', 'a.tar.gz', '../../a.tar.gz'].map((name) => new Download(name));
  expect(downloads.map(({ path }) => path.slice(app.getPath('downloads').length + 1))).toEqual([
    'download',
    'a.tar.gz',
    'a.tar (1).gz',
    'a.tar (2).gz',
  ]);
  downloads.forEach((download) => download.complete());
  expect(downloads.every(({ path }) => existsSync(path))).toBe(true);
});

test('lists a download as failed when there is no folder for it', async () => {
  // Answers twice, because the folder is asked for again when the first attempt to find a path has
  // failed. Nothing can be created below /dev/null.
  vi.spyOn(app, 'getPath')
    .mockReturnValueOnce('/dev/null/downloads')
    .mockReturnValueOnce('/dev/null/downloads');
  new Download('lost.bin').emit('done', {}, 'interrupted');
  expect(await states()).toEqual(['lost.bin interrupted']);
});

test('leaves no part of a download that was cancelled or broke off', async () => {
  const cancelled = new Download('cancelled.bin');
  const broken = new Download('broken.bin');
  const stuck = new Download('stuck.bin');
  send('browserDownloadCancel', (await list()).find(({ filename }) => filename === 'cancelled.bin')!.id);
  // An id that belongs to no download is passed over without an error.
  send('browserDownloadCancel', 'no id');
  broken.emit('done', {}, 'interrupted');
  // What could be resumed never ends by itself.
  stuck.emit('updated', {}, 'interrupted');
  expect(await states()).toEqual([
    'stuck.bin interrupted',
    'broken.bin interrupted',
    'cancelled.bin cancelled',
  ]);
  // Polled, since the files are removed in the background after the state has changed.
  await expect.poll(() => [cancelled, broken, stuck].filter(({ path }) => existsSync(path))).toEqual([]);
});

/**
 * Takes away the user gesture, so that a download has to be justified by a press or a remembered
 * address.
 */
const unasked = () => false;
function openPage() {
  const page = new EventEmitter();
  watchPresses(page as WebContents);
  // Button down and up together make one press; the next test would let a third download through
  // if they counted twice.
  const press = () => ['mouseDown', 'mouseUp'].forEach((type) => page.emit('input-event', {}, { type }));
  return { page, press };
}

test('a press allows one download, however late, until its page is left', () => {
  const { page, press } = openPage();
  const isRefused = () => {
    const download = new Download('export.zip', unasked, page);
    download.complete();
    return download.refused;
  };
  // Presses add up: two of them allow two downloads, and the third is refused.
  press();
  press();
  expect([isRefused(), isRefused(), isRefused()]).toEqual([false, false, true]);
  expect(onRefused).toHaveBeenCalledOnce();
  press();
  // Leaving the page makes the press that was just given worthless.
  page.emit('did-navigate');
  expect(isRefused()).toBe(true);
});

test('saves what the operator asked for, and nothing that a page starts by itself', async () => {
  const { page, press } = openPage();
  const popUp = (name: string) =>
    rememberOpened(`https://files.example/to/${name}`, takePress(page as WebContents));
  // The download will name this address without '#top' as the first of its chain of redirects, and
  // must be recognised all the same.
  rememberOpened('https://files.example/to/opened.txt#top');
  // There was no press to take, so this address earns nothing. Of the two after the press, the
  // first uses it up.
  popUp('pushed.txt');
  press();
  popUp('pressed.txt');
  popUp('second.txt');
  const names = ['opened', 'opened', 'pushed', 'pressed', 'second', 'other'];
  const downloads = names.map((name) => new Download(`${name}.txt`, unasked));
  // 'opened' is allowed once and refused the second time: a remembered address is good for one
  // download.
  expect(downloads.map(({ refused }) => refused)).toEqual([false, true, true, false, true, true]);
  downloads.forEach((download) => download.complete());

  // A page that was opened does not become a file later.
  rememberOpened('https://files.example/to/page.txt');
  page.emit('did-navigate');
  expect(new Download('page.txt', unasked, page).refused).toBe(true);
  // Refused downloads never enter the list.
  expect(await states()).toEqual(['pressed.txt completed', 'opened.txt completed']);
});

test('tells every follower of progress, also when one of them fails', () => {
  const follower = vi.fn();
  // The failing follower is registered first, so the other is reached only if its error is caught.
  const leave = [
    onDownloadsChanged(() => {
      throw new Error('gone');
    }),
    onDownloadsChanged(follower),
  ];
  const download = new Download('a.bin');
  Object.assign(download, { received: 40, paused: true }).emit('updated', {}, 'progressing');
  expect(follower).toHaveBeenLastCalledWith([
    expect.objectContaining({ savePath: download.path, received: 40, total: 100, state: 'paused' }),
  ]);
  expect(basename(download.path)).toBe('a.bin');
  leave.forEach((leaveIt) => leaveIt());
  download.complete();
  // Once at the start and once for the progress; the completion comes after both have left.
  expect(follower).toHaveBeenCalledTimes(2);
});
