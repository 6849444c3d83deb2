import type { DevTools } from '../chromium/devtools';
import { KEY_QUESTION, type KeyInput } from '../messages';
import { readScript, WATCHERS_WORLD } from './pageScripts';
import { isPrevented } from './preventable';
import type { WebContents } from './webContents';

export const isKeyQuestion = (url: string) => url.includes(`/${KEY_QUESTION}?`);

/** Whether the application keeps a key from the page. */
export const isKeyKept = (contents: WebContents, input: KeyInput) =>
  isPrevented(contents, 'before-input-event', {}, input);

/** A window's page gets its keys from Chromium, and has to ask for each shortcut whether it may have it. */
export async function answerKeyQuestions(contents: WebContents, devtools: DevTools) {
  devtools.on('Fetch.requestPaused', ({ requestId, request }) => {
    if (!isKeyQuestion(request.url)) return;
    const input: KeyInput = JSON.parse(decodeURIComponent(new URL(request.url).search.slice(1)));
    const body = Buffer.from(isKeyKept(contents, input) ? 'kept' : 'free').toString('base64');
    devtools.send('Fetch.fulfillRequest', { requestId, responseCode: 200, body }).catch(() => {});
  });
  const source = readScript('keyWatcher');
  const options = { source, worldName: WATCHERS_WORLD, runImmediately: true };
  await devtools.send('Page.addScriptToEvaluateOnNewDocument', options);
}
