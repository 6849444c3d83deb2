// node electron-on-chromium/build.mjs
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build } from 'rolldown';

/**
 * Paths are resolved against this script, so the build gives the same result from whatever folder
 * it is started.
 */
const here = (path) => fileURLToPath(new URL(path, import.meta.url));
const folder = here('../out/electron-on-chromium');

/** Puts each file in its place at once, since an application may be starting from there. */
async function bundle(entry, file, format, options) {
  // Nothing is written by the bundler itself; the code stays in memory until it goes to the draft.
  const { output } = await build({ input: here(entry), write: false, output: { format }, ...options });
  // The process id keeps two builds that run at once from writing into one draft, and the shared
  // folder lets the rename replace the file in a single step.
  const draft = `${folder}/${file}.${process.pid}`;
  writeFileSync(draft, output[0].code);
  renameSync(draft, `${folder}/${file}`);
}

mkdirSync(folder, { recursive: true });
await Promise.all([
  bundle('electron.ts', 'electron.mjs', 'esm', { platform: 'node', external: ['ws', '@napi-rs/image'] }),
  ...['preload', 'watcher', 'keyWatcher', 'viewWatcher'].map((name) =>
    bundle(`page/${name}.ts`, `${name}.js`, 'iife', { platform: 'browser' }),
  ),
]);
