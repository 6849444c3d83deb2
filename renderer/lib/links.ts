import { DEFAULT_SETTINGS, type SettingName, type Settings } from '@bridge/settings';
import { toast } from './feedback';

/** The main process hands the installation's own settings over in the page's address. */
const overrides = JSON.parse(
  new URLSearchParams(location.search).get('settings') ?? '{}',
) as Partial<Settings>;
export const settings: Settings = { ...DEFAULT_SETTINGS, ...overrides };

/** Opens as a tab of the built-in browser. */
export const openLink = (url: string) => void window.open(url);

/** One of the product's own web pages. */
export function openOwnPage(name: SettingName): void {
  if (settings[name]) openLink(settings[name]);
  else toast.warning(`尚未设置该页面的地址（${name}）`);
}
