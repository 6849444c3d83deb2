/*
 * Replaces the parts of Electron that main-process modules import, with functions that do nothing
 * but record their calls.
 */
import { EventEmitter } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';

/**
 * What main-process modules need of the shell in a unit test: a userData folder of the test file's own.
 * `vi.mock('electron', () => import('../test/electron-stub'))`
 */
const userData = mkdtempSync(join(tmpdir(), 'kivoran-unit-'));

export const app = {
  // Other names become paths inside that same folder, so `logs` gives its subfolder `logs`, which
  // is not created here.
  getPath: (name: string) => (name === 'userData' ? userData : join(userData, name)),
  getVersion: () => '3.8.0',
  on: vi.fn(),
  once: vi.fn(),
  quit: vi.fn(),
};
export const ipcMain = { handle: vi.fn(), on: vi.fn(), off: vi.fn(), removeHandler: vi.fn() };
export const shell = { openExternal: vi.fn(), openPath: vi.fn(), showItemInFolder: vi.fn() };
export const dialog = { showOpenDialog: vi.fn(), showSaveDialog: vi.fn() };
/**
 * An empty list makes code that sends to all windows do nothing.
 */
export const BrowserWindow = { fromWebContents: vi.fn(), getAllWindows: () => [] };
export const Menu = { buildFromTemplate: vi.fn(), setApplicationMenu: vi.fn() };
export const webContents = { fromId: vi.fn() };
export const session = { fromPartition: vi.fn() };
export const nativeImage = {};
/**
 * A real emitter, so a test can emit a power event and have the listeners run.
 */
export const powerMonitor = new EventEmitter();
export const screen = { getPrimaryDisplay: () => ({ workAreaSize: { width: 1920, height: 1080 } }) };
