/*
 * Plays the browser with a plain stream to check that a throwing listener disturbs neither the
 * other listeners nor the reading of later messages.
 */
import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { connectDevTools } from './devtools';

test("a listener's exception is reported, and costs neither the next listener nor the next message", async () => {
  const fromBrowser = new PassThrough();
  const devtools = connectDevTools(new PassThrough(), fromBrowser);
  const fault = new Error('fault');
  const next = vi.fn();
  devtools.on('Page.loadEventFired', () => {
    throw fault;
  });
  devtools.on('Page.loadEventFired', next);
  // Listening here also keeps the exception from ending the test process.
  const reported = new Promise((resolve) => process.once('uncaughtException', resolve));

  const reply = devtools.send('Page.enable');
  // Event and reply come in one chunk, so the reply is read in the same loop, right after the
  // throw.
  fromBrowser.write('{"method":"Page.loadEventFired"}\0{"id":1,"result":{}}\0');
  expect(await reply).toEqual({});
  expect(next).toHaveBeenCalledOnce();
  expect(await reported).toBe(fault);
});
