import { expect, test, vi } from 'vitest';
import { dialog } from './dialog';

vi.mock('../commandLine', () => ({ isHeadless: false }));
vi.stubEnv('PATH', '/nowhere');

test('without zenity a file dialog says what is missing, and a question counts as cancelled', async () => {
  await expect(dialog.showOpenDialog({})).rejects.toThrow('未安装 zenity');
  await expect(dialog.showSaveDialog({})).rejects.toThrow('未安装 zenity');
  expect(await dialog.showMessageBox({ buttons: ['确定', '取消'], cancelId: 1 })).toMatchObject({
    response: 1,
  });
});
