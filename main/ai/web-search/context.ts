import type { SettingName } from '@bridge/settings';
import { settings } from '../../core/settings';
import type { CredentialRecord } from '../../credential/store';

/** A service that searches the web, as a credential names it. */
export interface WebSearchContext {
  provider: string;
  /** A host, perhaps with a path: always asked over https. */
  baseUrl: string;
  apiKey: string;
}

/** Where a service answers unless the credential says otherwise. */
const FIXED_BASEURL: Record<string, SettingName | undefined> = {
  tencent: 'tencentSearchUrl',
  zhipu: 'zhipuSearchUrl',
};

function parseConfig(config: string): Partial<WebSearchContext> | null {
  try {
    return JSON.parse(config) as Partial<WebSearchContext> | null;
  } catch {
    throw new Error('凭证配置解析失败');
  }
}

export function resolveWebSearchContext(credential: CredentialRecord | null): WebSearchContext {
  if (!credential) throw new Error('凭证不存在');
  if (credential.type !== 'ai-web-search') throw new Error('凭证类型不是联网搜索');
  if (!credential.enabled) throw new Error('凭证已被禁用');
  const { provider, apiKey, baseUrl } = parseConfig(credential.config) ?? {};
  if (!provider) throw new Error('凭证配置缺少 provider');
  if (!apiKey) throw new Error('凭证配置缺少 apiKey');
  const fixed = FIXED_BASEURL[provider];
  const base = (baseUrl || (fixed ? settings[fixed] : '')).replace(/^https?:\/\//i, '').replace(/\/+$/, '');
  if (!base) throw new Error('凭证配置缺少 API 域名');
  return { provider, baseUrl: base, apiKey };
}
