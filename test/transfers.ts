/*
 * Gives tests throwaway folders, stored credentials and running tasks. A tree of relative paths
 * and contents serves twice: it is written into a folder, and a folder is later compared with it.
 * A task is requested through a spied page, which gathers its events up to the first whose status
 * is not `running`; the helpers that run or complete a task wait for that event.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { app } from 'electron';
import { expect, onTestFinished, vi } from 'vitest';
import type { RequestName } from '@bridge/channels';
import type { TaskProgressEvent } from '@bridge/task';
import { create } from '../main/credential/store';
import { taskManager } from '../main/task/manager';
import { listeningPage, requestFrom } from './request';
import { plant, type Tree } from './trees';

/** For unit tests of the storages, with the stub of electron. */

export const MEGABYTE = 1024 * 1024;

/** Names and sizes with which transfers go wrong. */
export const AWKWARD_FILES: Tree = {
  '说明 #1 100%.txt': '你好',
  'a%20b+c&d?.bin': randomBytes(3 * MEGABYTE + 17),
  '子目录/空': '',
  '子目录/更深/back\\\\slash': 'x',
};

/** A new folder that goes with the test. */
export function folderWith(files: Tree = {}): string {
  // mkdtempSync adds a random ending, so the folders of one test do not collide. onTestFinished
  // throws outside a running test, which rules out calls from module level.
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-files-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return plant(folder, files);
}

export function expectFiles(folder: string, files: Tree): void {
  const found = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => !entry.isDirectory())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)));
  // The names are compared first, since the loop below goes over the expected files and would miss
  // a surplus one. Folders are left out, so an empty one goes unnoticed.
  expect(found.toSorted()).toEqual(Object.keys(files).toSorted());
  for (const [path, content] of Object.entries(files))
    expect(readFileSync(join(folder, path)).equals(Buffer.from(content)), path).toBe(true);
}

export const downloads = app.getPath('downloads');

export function emptyDownloads(): void {
  // With `force`, a missing folder is no error.
  rmSync(downloads, { recursive: true, force: true });
  mkdirSync(downloads);
}

let credentialCount = 0;

export const addCredential = (type: string, config: object, enabled: 0 | 1 = 1) =>
  create({ name: `存储 ${++credentialCount}`, type, config: JSON.stringify(config), enabled }).id;

/** Starts a task as a page does; `ended` settles with its last event. */
export async function startTask(channel: RequestName, args: object) {
  const { page } = listeningPage();
  const events: TaskProgressEvent[] = [];
  // The executor runs at once, so `send` is replaced before the request leaves and an early event
  // is not lost.
  const last = new Promise<TaskProgressEvent>((resolve) =>
    vi.spyOn(page, 'send').mockImplementation((_channel, event: TaskProgressEvent) => {
      events.push(event);
      if (event.status !== 'running') resolve(event);
    }),
  );
  const task = taskManager.getTask((await requestFrom(page, channel, args)) as string)!;
  return {
    task,
    cancel: () => taskManager.cancelTask(task.id),
    ended: last.then((event) => ({
      ...event,
      name: task.name,
      events,
      log: task.logs.map(({ message }) => message),
    })),
  };
}

export const runTask = async (channel: RequestName, args: object) => (await startTask(channel, args)).ended;

/** The same for a task that must succeed. */
export async function completeTask(channel: RequestName, args: object) {
  const outcome = await runTask(channel, args);
  expect(outcome).toMatchObject({ status: 'completed', message: '任务执行完成' });
  return outcome;
}
