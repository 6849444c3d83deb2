import type { Readable } from 'node:stream';
import type { Response, WebDAVClient } from 'webdav';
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

/** The body of a reply, which the typings leave out. The library itself would read whatever comes. */
export const bodyOf = (reply: Response) => (reply as Response & { body: Readable }).body;
