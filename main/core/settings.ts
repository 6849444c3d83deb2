import { readFileSync } from 'node:fs';
import { DEFAULT_SETTINGS, type SettingName, type Settings } from '@bridge/settings';
import { parseUrl } from './urls';

const isHttps = (value: unknown): value is string =>
  typeof value === 'string' && parseUrl(value)?.protocol === 'https:';

/** Stands in commands that nodes run as root, so it holds nothing but a plain host and port. */
const isScriptOrigin = (value: string) => /^https:\/\/([\w.-]+|\[[\da-f:]+\])(:\d+)?\/?$/i.test(value);

const isAccepted = (name: string, value: unknown) =>
  name in DEFAULT_SETTINGS && isHttps(value) && (name !== 'installScriptOrigin' || isScriptOrigin(value));

/** What the JSON file named by KIVORAN_SETTINGS says differently from the defaults. Only https addresses count. */
function readOverrides(): Partial<Settings> {
  const path = process.env.KIVORAN_SETTINGS;
  if (!path) return {};
  const given = JSON.parse(readFileSync(path, 'utf8')) as Record<string, unknown>;
  const wrong = Object.keys(given).filter((name) => !isAccepted(name, given[name]));
  if (wrong.length) throw new Error(`KIVORAN_SETTINGS: 以下设置未知或不是 https 地址: ${wrong.join(', ')}`);
  return given;
}

export const settingOverrides = readOverrides();
export const settings: Settings = { ...DEFAULT_SETTINGS, ...settingOverrides };

/** A setting that a request cannot do without. */
export function requiredSetting(name: SettingName): string {
  if (!settings[name]) throw new Error(`尚未设置 ${name}，请在 KIVORAN_SETTINGS 指向的文件中填写`);
  return settings[name];
}
