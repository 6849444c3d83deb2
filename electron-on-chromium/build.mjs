// node electron-on-chromium/build.mjs
import { fileURLToPath } from 'node:url';
import { build } from 'rolldown';

const here = (path) => fileURLToPath(new URL(path, import.meta.url));
const output = (file, format) => ({
  file: here(`../out/electron-on-chromium/${file}`),
  format,
  minify: false,
});

await Promise.all([
  build({
    input: here('electron.ts'),
    platform: 'node',
    external: ['ws', '@napi-rs/image'],
    output: output('electron.mjs', 'esm'),
  }),
  ...['preload', 'watcher', 'keyWatcher'].map((name) =>
    build({ input: here(`page/${name}.ts`), platform: 'browser', output: output(`${name}.js`, 'iife') }),
  ),
]);
