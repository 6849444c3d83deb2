import { EventEmitter, once } from 'node:events';
import type { Page } from 'playwright-core';
import { WebSocket } from 'ws';
import type { App } from '../app';

export type UnobservedWindow = Awaited<ReturnType<typeof stopObserving>>;

/**
 * Disconnects Playwright, and returns a bare DevTools connection to one window. Playwright has a copy sent to itself of
 * every message that the main process sends a page, which for pictures takes many times as long as showing them.
 */
export async function stopObserving({ endpoint }: App, page: Page) {
  const session = await page.context().newCDPSession(page);
  const { targetInfo } = await session.send('Target.getTargetInfo');
  await page.context().browser()!.close();

  const socket = new WebSocket(new URL(`/devtools/page/${targetInfo.targetId}`, endpoint));
  await once(socket, 'open');
  const answers = new EventEmitter();
  socket.on('message', (data) => {
    const { id, result } = JSON.parse(String(data));
    answers.emit(String(id), result);
  });
  let lastId = 0;

  async function send(method: string, params: object) {
    socket.send(JSON.stringify({ id: ++lastId, method, params }));
    const [result] = await once(answers, String(lastId));
    return result;
  }

  return {
    send,
    async evaluate<Value>(inPage: () => Value): Promise<Awaited<Value>> {
      const expression = `(${inPage})()`;
      const answer = await send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
      if (answer.exceptionDetails) throw new Error(answer.result.description);
      return answer.result.value;
    },
  };
}
