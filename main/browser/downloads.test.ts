import { EventEmitter } from 'node:events';
import { existsSync, writeFileSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import { app, ipcMain, type Session } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import type { BrowserDownloadRecord } from '@bridge/window';
import { attachBrowserDownloads, browserDownloadCompletedPaths, onDownloadsChanged } from './downloads';

vi.mock('electron', () => import('../../test/electron-stub'));

/** A download as the session hands it over: it writes where it is told. */
class Download extends EventEmitter {
  path = '';
  received = 0;
  paused = false;
  constructor(readonly name: string) {
    super();
    session.emit('will-download', {}, this);
  }
  getFilename = () => this.name;
  getURL = () => `https://files.example/${this.name}`;
  getTotalBytes = () => 100;
  getReceivedBytes = () => this.received;
  isPaused = () => this.paused;
  setSavePath(path: string) {
    this.path = path;
    if (existsSync(dirname(path))) writeFileSync(path, 'part');
  }
  cancel = () => this.emit('done', {}, 'cancelled');
  complete = () => this.emit('done', {}, 'completed');
}

const session = new EventEmitter();
attachBrowserDownloads(session as Session);
const handlers = new Map([...vi.mocked(ipcMain.handle).mock.calls, ...vi.mocked(ipcMain.on).mock.calls] as [
  string,
  (event: object, ...args: unknown[]) => unknown,
][]);
const call = (channel: string, ...args: unknown[]) => handlers.get(channel)!({}, ...args);
const list = () => call('browser:download-list') as BrowserDownloadRecord[];
const states = () => list().map(({ filename, state }) => `${filename} ${state}`);

beforeEach(() => call('browser:download-clear'));

test('keeps every active download and the twenty newest finished ones', () => {
  const active = new Download('first.iso');
  const finished = Array.from({ length: 25 }, (_, index) => new Download(`${index}.txt`));
  finished.toReversed().forEach((download) => download.complete());
  expect(list().map(({ filename }) => filename)).toEqual([
    ...finished
      .slice(5)
      .map(({ name }) => name)
      .reverse(),
    'first.iso',
  ]);
  expect(browserDownloadCompletedPaths()).not.toContain(finished[4]!.path);

  call('browser:download-clear');
  expect(states()).toEqual(['first.iso progressing']);
  active.complete();
});

test('saves downloads of one name side by side, under the downloads folder', () => {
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

test('lists a download as failed when there is no folder for it', () => {
  vi.spyOn(app, 'getPath')
    .mockReturnValueOnce('/dev/null/downloads')
    .mockReturnValueOnce('/dev/null/downloads');
  new Download('lost.bin').emit('done', {}, 'interrupted');
  expect(states()).toEqual(['lost.bin interrupted']);
});

test('leaves no part of a download that was cancelled or broke off', async () => {
  const cancelled = new Download('cancelled.bin');
  const broken = new Download('broken.bin');
  const stuck = new Download('stuck.bin');
  call('browser:download-cancel', list().find(({ filename }) => filename === 'cancelled.bin')!.id);
  call('browser:download-cancel', 'no id');
  broken.emit('done', {}, 'interrupted');
  // What could be resumed never ends by itself.
  stuck.emit('updated', {}, 'interrupted');
  expect(states()).toEqual(['stuck.bin interrupted', 'broken.bin interrupted', 'cancelled.bin cancelled']);
  await expect.poll(() => [cancelled, broken, stuck].filter(({ path }) => existsSync(path))).toEqual([]);
});

test('tells every follower of progress, also when one of them fails', () => {
  const follower = vi.fn();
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
  expect(follower).toHaveBeenCalledTimes(2);
});
