import { expect, test, vi } from 'vitest';
import { channels } from '@bridge/channels';

const served = vi.hoisted(() => ({ requests: [] as string[], messages: [] as string[] }));

vi.mock('electron', async () => ({
  ...(await import('../test/electron-stub')),
  ipcMain: {
    handle: (channel: string) => served.requests.push(channel),
    on: (channel: string) => served.messages.push(channel),
  },
}));

test('every channel has exactly one handler', async () => {
  const { registerWindowIpc } = await import('./window/requests');
  const { attachBrowserDownloads } = await import('./browser/downloads');
  const { registerFamilies } = await import('./families');
  registerWindowIpc();
  attachBrowserDownloads({ on: () => {} } as never, { onRefused() {} });
  registerFamilies();

  const declared = (kind: string) =>
    Object.values(channels).flatMap((method) =>
      method.kind === kind && 'channel' in method ? method.channel : [],
    );
  expect(served.requests.toSorted()).toEqual(declared('request').toSorted());
  expect(served.messages.toSorted()).toEqual(declared('message').toSorted());
});
