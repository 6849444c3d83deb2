// `npm start`: sets up what is missing and runs the console, in Electron or on the system's Chromium.
import { spawn } from 'node:child_process';
import { chromiumPath, hasDisplay } from '../electron-on-chromium/chromium.mjs';
import {
  adviceAfterCrash,
  downloadElectron,
  electronArguments,
  electronPath,
  hasCrashedAtStart,
  QUIT_SIGNALS,
} from './electron.mjs';
import { fail, run, warnOnce } from './run.mjs';
import { BROWSER, build, installPackages, installSystemPackages } from './setup.mjs';

const ON_CHROMIUM = ['--import', './electron-on-chromium/register.mjs', 'out/main/index.js'];
const DOWNLOAD_AGAIN =
  '下次 npm start 会重新下载（可用环境变量 ELECTRON_MIRROR 指定镜像，或用 ELECTRON_SKIP_BINARY_DOWNLOAD=1 跳过）';

const isWindows = process.platform === 'win32';
const switches = process.argv.slice(2);
const wantsHeadless = switches.includes('--headless');
const headless = wantsHeadless || !hasDisplay;

/** Resolves when the console has ended. */
function runConsole(program, args) {
  const started = Date.now();
  // In a group of its own: Ctrl-C would reach it twice, and at the second signal Electron ends without its clean-up.
  const application = spawn(program, [...args, ...switches], { stdio: 'inherit', detached: !isWindows });
  const quit = () =>
    // Windows has no signals; this asks the windows to close.
    isWindows ? run('taskkill', ['/pid', String(application.pid)]) : application.kill('SIGTERM');
  for (const signal of QUIT_SIGNALS) process.once(signal, quit);
  application.on('error', (error) => fail(`无法启动 ${program}（${error.code}）。`));
  return new Promise((resolve) => {
    application.on('exit', (code, signal) => resolve({ code, signal, milliseconds: Date.now() - started }));
  });
}

/** Installs Chromium where it is missing and can be installed. Returns whether it is there. */
function provideChromium() {
  if (!chromiumPath({ headless })) installSystemPackages(BROWSER);
  return chromiumPath({ headless }) !== undefined;
}

/** Chromium lends a page no file dialogs with paths; zenity shows them. */
function provideDialogs() {
  if (run('zenity', ['--version'], { stdio: 'ignore' }) || installSystemPackages(['zenity'])) return;
  warnOnce('未安装 zenity，打开和保存文件的对话框无法使用：请安装它（例如 sudo apt-get install zenity）。');
}

async function runOnChromium() {
  if (!provideChromium())
    fail(
      '没有可以绘制窗口的程序：请安装 Chromium、Chrome 或 Edge（例如 sudo apt-get install chromium），再运行 npm start。',
    );
  if (!headless) provideDialogs();
  else if (!wantsHeadless) console.warn('没有图形桌面（未设置 DISPLAY）：控制台照常运行，但窗口不可见。');
  const { code } = await runConsole(process.execPath, ON_CHROMIUM);
  return code;
}

async function runOnDesktop() {
  const failure = await downloadElectron();
  if (failure) {
    const windows = provideChromium() ? '窗口改由系统的 Chromium 绘制' : '系统里也没有 Chromium';
    console.warn(`Electron 下载失败（${failure}），${windows}；${DOWNLOAD_AGAIN}。`);
  }
  const electron = electronPath();
  if (!electron) return runOnChromium();

  const outcome = await runConsole(electron, electronArguments());
  if (!hasCrashedAtStart(outcome)) return outcome.code;
  console.warn(adviceAfterCrash(electron, outcome));
  if (!chromiumPath({ headless })) return 1;
  console.warn('这次窗口改由系统的 Chromium 绘制。');
  return runOnChromium();
}

installPackages();
build();
// Electron does not start without a display.
process.exit((await (headless ? runOnChromium() : runOnDesktop())) ?? 1);
