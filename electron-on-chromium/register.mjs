// node --import ./electron-on-chromium/register.mjs out/main/index.js
// Runs the same bundle that Electron runs; only the module `electron` is answered by this layer.
import { register } from 'node:module';

const layer = new URL('../out/electron-on-chromium/electron.mjs', import.meta.url).href;
const hook = `export const resolve = (specifier, context, next) =>
  specifier === 'electron' ? { url: ${JSON.stringify(layer)}, shortCircuit: true } : next(specifier, context);`;

register(`data:text/javascript,${encodeURIComponent(hook)}`);
