import { ipcMain } from 'electron';
import { vi } from 'vitest';
import type { RequestName, SignatureOf } from '@bridge/channels';

/** Asks the main process as a page does, with whatever a page might send. For tests with the stub of electron. */
export async function request<C extends RequestName>(
  channel: C,
  ...args: unknown[]
): Promise<Awaited<ReturnType<SignatureOf<C>>>> {
  const [, handler] = vi.mocked(ipcMain.handle).mock.calls.find(([name]) => name === channel)!;
  return handler({} as never, ...args);
}
