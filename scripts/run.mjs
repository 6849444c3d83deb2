// Starts other programs from the checkout's folder, in a way that works on Windows too.
import { spawnSync } from 'node:child_process';
import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');
process.chdir(root);

/** Returns whether the program succeeded. No shell is involved, so paths may hold spaces. */
export const run = (program, args, options) =>
  spawnSync(program, args, { stdio: 'inherit', ...options }).status === 0;

/** On Windows npm is a script that only a shell finds. `command` is not quoted: pass fixed words only. */
export const runNpm = (command) => run(`npm ${command}`, [], { shell: true });

/** Runs the command of an installed package that has the package's name. */
export function runTool(name, args, options) {
  const folder = join('node_modules', name);
  const { bin } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  return run(process.execPath, [join(folder, bin[name]), ...args], options);
}

/** What stays true of this machine is told at its first start only. */
export function warnOnce(message) {
  const told = 'node_modules/.told';
  if (existsSync(told) && readFileSync(told, 'utf8').includes(message)) return;
  console.warn(message);
  appendFileSync(told, `${message}\n`);
}

export function fail(message) {
  console.error(message);
  process.exit(1);
}
