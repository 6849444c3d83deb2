import { createHash } from 'node:crypto';
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { freePort } from './port';
import { startServer } from './server';

export const APACHE = '/usr/sbin/apache2';

const MODULES = [
  'mpm_event',
  'authn_core',
  'authn_file',
  'authz_core',
  'authz_user',
  'auth_basic',
  'dav',
  'dav_fs',
];

/** Apache on loopback, serving an empty folder over WebDAV behind Basic authentication. */
export async function startWebdav(username = 'operator', password = '密码 pass') {
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-webdav-'));
  const files = join(folder, 'files');
  const port = await freePort();
  mkdirSync(files);
  // Started by root, the server hands its work to a user of no rights.
  for (const place of [folder, files]) chmodSync(place, 0o777);
  const digest = createHash('sha1').update(password).digest('base64');
  writeFileSync(join(folder, 'users'), `${username}:{SHA}${digest}\n`);
  writeFileSync(
    join(folder, 'httpd.conf'),
    [
      ...MODULES.map((name) => `LoadModule ${name}_module /usr/lib/apache2/modules/mod_${name}.so`),
      `ServerRoot ${folder}`,
      'ServerName localhost',
      `Listen 127.0.0.1:${port}`,
      `PidFile ${folder}/pid`,
      `ErrorLog ${folder}/errors`,
      `Mutex file:${folder}`,
      'User nobody',
      'Group nogroup',
      `DavLockDB ${folder}/locks`,
      `DocumentRoot ${files}`,
      `<Directory ${files}>`,
      'Dav On',
      'AuthType Basic',
      'AuthName fleet',
      `AuthUserFile ${folder}/users`,
      'Require valid-user',
      '</Directory>',
      // Whatever goes into a folder of this name is too large.
      '<Location /small>',
      'LimitRequestBody 1024',
      '</Location>',
    ].join('\n'),
  );

  const args = ['-D', 'FOREGROUND', '-f', join(folder, 'httpd.conf')];
  const server = await startServer(APACHE, args, port, join(folder, 'errors'));
  return {
    config: { url: `http://127.0.0.1:${port}`, username, password },
    files,
    async stop() {
      await server.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
