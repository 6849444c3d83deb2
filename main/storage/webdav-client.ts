import type { WebDAVClient } from 'webdav';
import { agentsWithIdleLimit } from './idle-limit';
import type { StorageOptions } from './s3-client';

/** What a WebDAV credential says of its server. A path in the address is the root of what the client sees. */
export interface WebdavConfig {
  url: string;
  username: string;
  password: string;
}

/** The library's own Basic authentication cannot say a Chinese password. */
export const loginHeaders = ({ username, password }: WebdavConfig) => ({
  Authorization: `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}`,
});

/** Authenticates with HTTP Basic authentication. The library loads with the first client. */
export async function createWebdavClient(
  config: WebdavConfig,
  { idleLimit }: StorageOptions = {},
): Promise<WebDAVClient> {
  const { AuthType, createClient } = await import('webdav');
  return createClient(config.url, {
    authType: AuthType.None,
    headers: loginHeaders(config),
    ...(idleLimit && agentsWithIdleLimit(idleLimit)),
  });
}
