// `npm start`: sets up what is missing and runs the console, in Electron or on the system's Chromium.
import { spawn } from 'node:child_process';
import { BROWSER, build, electronPath, installPackages, installSystemPackages, root } from './setup.mjs';

installPackages();
build();

const { chromiumPath } = await import('../electron-on-chromium/chromium.mjs');
const electron = electronPath();
if (!electron && !chromiumPath()) installSystemPackages(BROWSER);
if (!electron && !chromiumPath()) {
  console.error(
    '没有可用的 Electron 或 Chromium：请安装 chromium（例如 apt-get install chromium），再运行 npm start。',
  );
  process.exit(1);
}

const shellArguments = process.argv.slice(2);
const [program, ...programArguments] = electron
  ? [electron, root]
  : [process.execPath, '--import', './electron-on-chromium/register.mjs', 'out/main/index.js'];
const application = spawn(program, [...programArguments, ...shellArguments], { stdio: 'inherit' });

// Ended from outside, the console quits as if its window had been closed.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => application.kill(signal));
application.on('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
