// Runs the installer of Electron's package in a process of its own. A failure's reason goes to the file that is named.
import { writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';

const SILENCE_SECONDS = 60;

/** The whole may take hours on a slow line, but a download that has fallen silent would hold the start up. */
const { fetch } = globalThis;
globalThis.fetch = async (url, options) => {
  const silence = new AbortController();
  const end = () => silence.abort(new Error(`${SILENCE_SECONDS} 秒没有收到数据`));
  const limit = setTimeout(end, SILENCE_SECONDS * 1000).unref();
  const response = await fetch(url, { ...options, signal: silence.signal });
  const watched = new TransformStream({
    transform(piece, next) {
      limit.refresh();
      next.enqueue(piece);
    },
  });
  return Object.defineProperty(response, 'body', { value: response.body?.pipeThrough(watched) });
};

/** All that the installer prints here is the stack of its failure. */
console.error = (stack) => writeFileSync(process.argv[2], stack);

try {
  createRequire(import.meta.url)('electron/install.js');
} catch (error) {
  console.error(error.stack);
  process.exitCode = 1;
}
