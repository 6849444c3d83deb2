/*
 * Checks that the promise-based open, save and message dialogs reject with the message about
 * zenity when PATH does not lead to it.
 */
import { expect, test, vi } from 'vitest';
import { dialog } from './dialog';

// With a display assumed, the dialogs get as far as starting zenity.
vi.mock('../commandLine', () => ({ isHeadless: false }));
vi.stubEnv('PATH', '/nowhere');

test('without zenity every dialog says what is missing', async () => {
  await expect(dialog.showOpenDialog({})).rejects.toThrow('未安装 zenity');
  await expect(dialog.showSaveDialog({})).rejects.toThrow('未安装 zenity');
  await expect(dialog.showMessageBox({ message: '确定？' })).rejects.toThrow('未安装 zenity');
});
