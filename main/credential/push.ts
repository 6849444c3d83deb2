/*
 * Sends one stored credential with its readable settings to the L2 master and returns the
 * provider's name. The master's configuration is checked before the credential, and nothing is
 * sent unless both will do.
 */
import { DNS_ACCOUNTS } from '@bridge/dns';
import { l2Request, parseJsonBody } from '../l2/channel';
import { getL2Config } from '../l2/settings';
import { openCredential } from './open';

/** Gives a DNS provider's key to the L2 master, which then answers certificate challenges by itself. */
export async function pushToL2(id: number): Promise<string> {
  if (!getL2Config()) throw new Error('未配置 L2 主控，请先在设置中配置');
  const { name, type, config } = openCredential(id, null, { disabled: '凭证已禁用' });
  // Searching the entries, unlike indexing, finds nothing for a type such as `constructor`.
  const provider = Object.entries(DNS_ACCOUNTS).find(([known]) => known === type)?.[1];
  if (!provider)
    throw new Error(`该凭证类型「${type}」不支持推送，仅支持 ${Object.keys(DNS_ACCOUNTS).join(' / ')}`);

  const reply = await l2Request({
    method: 'POST',
    path: '/credential/save',
    body: { id, name, provider, config },
  });
  const { success, message } = parseJsonBody(reply);
  // A reply without `success` passes when its status is 200.
  if (reply.status !== 200 || success === false)
    throw new Error(String(message || `L2 返回错误 (HTTP ${reply.status})`));
  return provider;
}
