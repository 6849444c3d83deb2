import type { ClientRequest } from 'node:http';
import type { Readable } from 'node:stream';
import type { Response, WebDAVClient } from 'webdav';
import { percentDecoded } from '../core/urls';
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

/**
 * Many servers lead from a folder's address to the one with a slash. Behind a proxy they get the rest of it wrong, such
 * as http:// for https://, and the client would go there without the login. So it learns of the slash alone.
 */
function addOnlySlash(request: ClientRequest): void {
  request.once('response', (reply) => {
    const { location } = reply.headers;
    const [name] = /[^/]+$/.exec(request.path) ?? [];
    if (!name || !location || !percentDecoded(location)?.endsWith(`/${percentDecoded(name)}/`)) return;
    reply.rawHeaders = reply.rawHeaders.map((text) => (text === location ? `${name}/` : text));
  });
}

/** Authenticates with HTTP Basic authentication. The library loads with the first client. */
export async function createWebdavClient(
  config: WebdavConfig,
  { idleLimit }: StorageOptions = {},
): Promise<WebDAVClient> {
  const { AuthType, createClient } = await import('webdav');
  return createClient(config.url, {
    authType: AuthType.None,
    headers: loginHeaders(config),
    ...(idleLimit && agentsWithIdleLimit(idleLimit, {}, addOnlySlash)),
  });
}

/** The body of a reply, which the typings leave out. The library itself would read whatever comes. */
export const bodyOf = (reply: Response) => (reply as Response & { body: Readable }).body;
