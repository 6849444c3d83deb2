import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { DEFAULT_SETTINGS, type SettingName, type Settings } from '@bridge/settings';
import { isPlainObject } from './checks';
import { parseUrl } from './urls';

const isHttps = (value: string) => parseUrl(value)?.protocol === 'https:';

/** Stands in commands that nodes run as root, so it holds nothing but a plain host and port. */
const isScriptOrigin = (value: string) =>
  isHttps(value) && /^https:\/\/([\w.-]+|\[[\da-f:]+\])(:\d+)?\/?$/i.test(value);

const REGISTRY = /([a-zA-Z\d]([a-zA-Z\d.-]*[a-zA-Z\d])?|\[[\da-fA-F:]+\])(:\d+)?/.source;
const COMPONENT = /[a-z\d]+(([._]|__|-+)[a-z\d]+)*/.source;
const IMAGE_NAME = new RegExp(`^(${REGISTRY}/)?${COMPONENT}(/${COMPONENT})*$`);

/** A reference as Docker reads it, without tag or digest. */
const isImageName = (value: string) => IMAGE_NAME.test(value);

/** Every other setting is an https address. */
const CHECKS: Partial<Record<SettingName, (value: string) => boolean>> = {
  installScriptOrigin: isScriptOrigin,
  caddyImageName: isImageName,
  monitorImageName: isImageName,
};

const isAccepted = (name: string, value: unknown) =>
  Object.hasOwn(DEFAULT_SETTINGS, name) &&
  typeof value === 'string' &&
  (CHECKS[name as SettingName] ?? isHttps)(value);

/** Ends the start with one sentence: going on with the defaults would send requests to other addresses than meant. */
function refuse(path: string, reason: string): never {
  console.error(`无法启动：KIVORAN_SETTINGS 指向的设置文件 ${resolve(path)} ${reason}。`);
  process.exit(1);
}

function readJson(path: string): unknown {
  try {
    // Editors on Windows may begin a file with a byte order mark.
    return JSON.parse(readFileSync(path, 'utf8').replace(/^\uFEFF/, ''));
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (!code) refuse(path, '不是有效的 JSON');
    refuse(path, code === 'ENOENT' ? '不存在' : `无法读取（${code}）`);
  }
}

/** What the JSON file named by KIVORAN_SETTINGS says differently from the defaults. */
function readOverrides(): Partial<Settings> {
  const path = process.env.KIVORAN_SETTINGS;
  if (!path) return {};
  const given = readJson(path);
  if (!isPlainObject(given)) refuse(path, '不是一个 JSON 对象');
  const wrong = Object.keys(given).filter((name) => !isAccepted(name, given[name]));
  if (wrong.length)
    refuse(path, `中以下设置未知或无效（地址须为 https，镜像名不带协议和标签）：${wrong.join(', ')}`);
  return given;
}

export const settingOverrides = readOverrides();
export const settings: Settings = { ...DEFAULT_SETTINGS, ...settingOverrides };

/** A setting that a request cannot do without. */
export function requiredSetting(name: SettingName): string {
  if (!settings[name]) throw new Error(`尚未设置 ${name}，请在 KIVORAN_SETTINGS 指向的文件中填写`);
  return settings[name];
}
