import { internalIpc } from './ipcMain';
import type { WebContents } from './webContents';

/** Answers a page that holds files at the named place of its window and wants to know their paths. */
internalIpc.handle('files:paths', async (event, key: string, count: number) => {
  if (!/^__files\d+$/.test(key)) return [];
  const { devtools } = await (event.sender as unknown as WebContents).page;
  const pathAt = async (index: number) => {
    const { result } = await devtools.send('Runtime.evaluate', { expression: `window.${key}[${index}]` });
    if (!result.objectId) return '';
    const { path } = await devtools.send('DOM.getFileInfo', { objectId: result.objectId });
    await devtools.send('Runtime.releaseObject', { objectId: result.objectId });
    return path;
  };
  return Promise.all(Array.from({ length: count }, (_, index) => pathAt(index)));
});
