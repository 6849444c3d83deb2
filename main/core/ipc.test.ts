import { ipcMain, type WebContents } from 'electron';
import { expect, test, vi } from 'vitest';
import { node } from '@bridge/node';
import { transport } from '@bridge/transport';
import { handle, listen } from './ipc';
import { logger } from './logger';

vi.mock('electron', () => import('../../test/electron-stub'));

const served = vi.fn(() => []);
handle(node.nodeList, served);
listen(transport.wsClose, served);
const [, answer] = vi.mocked(ipcMain.handle).mock.calls[0]!;
const [, hear] = vi.mocked(ipcMain.on).mock.calls[0]!;

const eventOf = (type: string, parent: object | null) =>
  ({
    sender: { getType: () => type } as WebContents,
    senderFrame: { parent, url: 'https://evil.example/' },
  }) as never;

test.each([
  ['a page of the built-in browser', eventOf('webview', null)],
  ['a frame in a window', eventOf('window', {})],
])('%s reaches no handler, and the log says who tried', async (_who, event) => {
  const warning = vi
    .spyOn(logger, 'warning')
    .mockReset()
    .mockImplementation(() => {});
  expect(() => answer(event)).toThrow('只有本程序的窗口可以发送请求');
  await hear(event);
  expect(served).not.toHaveBeenCalled();
  expect(warning).toHaveBeenCalledTimes(2);
  expect(String(warning.mock.calls)).toContain('https://evil.example/');
});

test("a window's own page is served", async () => {
  expect(await answer(eventOf('window', null))).toEqual([]);
});

test('a full disk is told in Chinese; the log keeps the words of a fault, also behind others', async () => {
  const error = vi.spyOn(logger, 'error').mockImplementation(() => undefined);
  served.mockImplementationOnce(() => {
    throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' });
  });
  await expect(answer(eventOf('window', null))).rejects.toThrow('本机磁盘空间不足');
  expect(error).not.toHaveBeenCalled();
  served.mockImplementationOnce(() => {
    throw new Error('配置损坏', { cause: new SyntaxError('Unexpected end of JSON input') });
  });
  await expect(answer(eventOf('window', null))).rejects.toThrow(/^配置损坏$/);
  expect(error).toHaveBeenCalledWith('程序出错', expect.stringContaining('Unexpected end of JSON input'));
});
