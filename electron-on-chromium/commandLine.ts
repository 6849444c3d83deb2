// The switches that Electron itself would take from the command line, and those the application adds.
import { hasDisplay } from './chromium.mjs';

const switches = new Map<string, string>();

for (const argument of process.argv.slice(2)) {
  const [, name, value] = /^--([^=]+)=?(.*)$/s.exec(argument) ?? [];
  if (name) switches.set(name, value ?? '');
}
const fromOutside = new Set(switches.keys());

export const commandLine = {
  hasSwitch: (name: string) => switches.has(name),
  getSwitchValue: (name: string) => switches.get(name) ?? '',
  appendSwitch: (name: string, value = '') => void switches.set(name, value),
  removeSwitch: (name: string) => void switches.delete(name),
  appendArgument: () => {},
} satisfies Electron.CommandLine;

/** Only what the application itself asks of Chromium is passed on. */
export const switchesForChromium = () =>
  [...switches]
    .filter(([name]) => !fromOutside.has(name))
    .map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`));

export const isHeadless = !hasDisplay || commandLine.hasSwitch('headless');
