/*
 * Finds the application's own folder and package.json once, when the module loads, and answers
 * where the standard folders are. A path set with setPath wins over the usual one, which is worked
 * out anew at each call from the platform, the environment, the command line and the desktop's own
 * list of folders.
 */
import { existsSync, readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { commandLine } from '../commandLine';

type PathName = Parameters<Electron.App['getPath']>[0];

/** The folder whose package.json names the application; it lies above the main script. */
export const applicationFolder = (() => {
  let folder = dirname(resolve(process.argv[1] ?? '.'));
  // The root is its own parent, which ends the climb if no package.json is found; the root is then
  // the folder.
  while (!existsSync(join(folder, 'package.json')) && dirname(folder) !== folder) folder = dirname(folder);
  return folder;
})();

export const applicationPackage: { name: string; productName?: string; version: string } = (() => {
  try {
    return JSON.parse(readFileSync(join(applicationFolder, 'package.json'), 'utf8'));
  } catch {
    // A package.json that is missing or cannot be parsed gives these values, so 'application' also
    // names the userData folder.
    return { name: 'application', version: '0.0.0' };
  }
})();

const chosen = new Map<string, string>();

function configurationFolder() {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData/Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support');
  // An empty XDG_CONFIG_HOME counts as unset, which ?? would not do.
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}

/** The folders of a Linux desktop are called as its language has it: `XDG_DOWNLOAD_DIR="$HOME/下载"`. */
function personalFolder(key: string, usualName: string) {
  try {
    const names = readFileSync(join(configurationFolder(), 'user-dirs.dirs'), 'utf8');
    // The m flag lets ^ match at each line. For the key DOWNLOAD and the home /home/me, "$HOME/下载"
    // becomes /home/me/下载; a key that is not listed falls through to the usual name.
    const named = new RegExp(`^XDG_${key}_DIR="(.+)"`, 'm').exec(names)?.[1];
    if (named) return resolve(named.replace('$HOME', homedir()));
  } catch {
    // No such list: the usual names hold.
  }
  return join(homedir(), usualName);
}

function usualPath(name: PathName): string {
  switch (name) {
    case 'home':
      return homedir();
    case 'appData':
      return configurationFolder();
    case 'userData':
    case 'sessionData':
      return commandLine.hasSwitch('user-data-dir')
        ? resolve(commandLine.getSwitchValue('user-data-dir'))
        : join(configurationFolder(), applicationPackage.productName ?? applicationPackage.name);
    case 'temp':
      return tmpdir();
    case 'exe':
      return process.execPath;
    case 'logs':
      // Asked through getPath, so logs and crash dumps follow a userData folder that the
      // application has set.
      return join(getPath('userData'), 'logs');
    case 'crashDumps':
      return join(getPath('userData'), 'Crashpad');
    case 'desktop':
      return personalFolder('DESKTOP', 'Desktop');
    case 'documents':
      return personalFolder('DOCUMENTS', 'Documents');
    case 'downloads':
      return personalFolder('DOWNLOAD', 'Downloads');
    case 'music':
      return personalFolder('MUSIC', 'Music');
    case 'pictures':
      return personalFolder('PICTURES', 'Pictures');
    case 'videos':
      return personalFolder('VIDEOS', 'Videos');
    default:
      // Reached only for names that were not set: setPath takes any name, and getPath then returns
      // it.
      throw new Error(`Failed to get '${name}' path`);
  }
}

export const getPath = (name: PathName) => chosen.get(name) ?? usualPath(name);
export const setPath = (name: string, path: string) => void chosen.set(name, path);
