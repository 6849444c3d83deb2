import type { WebDAVClient } from 'webdav';
import { agentsWithIdleLimit } from './idle-limit';
import type { StorageOptions } from './s3-client';

/** What a WebDAV credential says of its server. A path in the address is the root of what the client sees. */
export interface WebdavConfig {
  url: string;
  username: string;
  password: string;
}

/** Authenticates with HTTP Basic authentication. The library loads with the first client. */
export async function createWebdavClient(
  { url, username, password }: WebdavConfig,
  { idleLimit }: StorageOptions = {},
): Promise<WebDAVClient> {
  const { AuthType, createClient } = await import('webdav');
  return createClient(url, {
    // The library's own Basic authentication cannot say a Chinese password.
    authType: AuthType.None,
    headers: { Authorization: `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}` },
    ...(idleLimit && agentsWithIdleLimit(idleLimit)),
  });
}
