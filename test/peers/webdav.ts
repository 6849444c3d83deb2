import { createHash } from 'node:crypto';
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { smallAuthority } from './fleet/certificates';
import { freePort } from './port';
import { startServer } from './server';

export const APACHE = '/usr/sbin/apache2';
const NGINX = '/usr/sbin/nginx';

const APACHE_MODULES = [
  'mpm_event',
  'authn_core',
  'authn_file',
  'authz_core',
  'authz_user',
  'auth_basic',
  'dav',
  'dav_fs',
  'dir',
  'rewrite',
];

interface Place {
  folder: string;
  files: string;
  port: number;
}

const apacheSettings = ({ folder, files, port }: Place) => [
  ...APACHE_MODULES.map((name) => `LoadModule ${name}_module /usr/lib/apache2/modules/mod_${name}.so`),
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
  // Like some services, it answers a request below a folder that is not there with 409.
  'RewriteEngine On',
  'RewriteCond %{REQUEST_METHOD} ^(GET|DELETE)$',
  'RewriteCond %{DOCUMENT_ROOT}%{REQUEST_URI} ^(.*)/[^/]+/?$',
  'RewriteCond %1 !-d',
  'RewriteRule ^ - [R=409]',
  'AuthType Basic',
  'AuthName fleet',
  `AuthUserFile ${folder}/users`,
  'Require valid-user',
  '</Directory>',
  // Whatever goes into a folder of this name is too large.
  '<Location /small>',
  'LimitRequestBody 1024',
  '</Location>',
];

const nginxSettings = (folder: string, servers: string[][]) => [
  'load_module /usr/lib/nginx/modules/ngx_http_dav_ext_module.so;',
  'daemon off;',
  'master_process off;',
  `pid ${folder}/pid;`,
  `error_log ${folder}/errors;`,
  'events {}',
  'http {',
  'access_log off;',
  ...['client_body', 'proxy', 'fastcgi', 'uwsgi', 'scgi'].map(
    (name) => `${name}_temp_path ${folder}/${name};`,
  ),
  ...servers.flatMap((lines) => ['server {', ...lines, '}']),
  '}',
];

const nginxShare = ({ folder, files, port }: Place) =>
  nginxSettings(folder, [
    [
      `listen 127.0.0.1:${port};`,
      `root ${files};`,
      'auth_basic fleet;',
      `auth_basic_user_file ${folder}/users;`,
      'dav_methods PUT DELETE MKCOL COPY MOVE;',
      'dav_ext_methods PROPFIND OPTIONS;',
    ],
  ]);

/** A server on loopback that serves an empty folder over WebDAV behind Basic authentication. */
export async function startWebdav(program = APACHE) {
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-webdav-'));
  const files = join(folder, 'files');
  const port = await freePort();
  mkdirSync(files);
  // Started by root, Apache hands its work to a user of no rights.
  for (const place of [folder, files]) chmodSync(place, 0o777);
  const [username, password] = ['operator', '密码 pass'];
  const digest = createHash('sha1').update(password).digest('base64');
  writeFileSync(join(folder, 'users'), `${username}:{SHA}${digest}\n`);

  const settings = join(folder, 'settings');
  const isNginx = program === NGINX;
  writeFileSync(settings, (isNginx ? nginxShare : apacheSettings)({ folder, files, port }).join('\n'));
  const args = isNginx ? ['-c', settings] : ['-D', 'FOREGROUND', '-f', settings];
  const server = await startServer(program, args, port, join(folder, 'errors'));
  return {
    config: { url: `http://127.0.0.1:${port}`, username, password },
    files,
    async stop() {
      await server.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** Knows a folder only by an address that ends in a slash. */
export const startNginx = () => startWebdav(NGINX);

/**
 * Speaks TLS in front of servers that don't, and passes on the host name that the client asked for. Each is there a
 * second time below `/share`, of which it knows nothing. Whoever is to accept it takes the authority in `caFile`.
 */
export async function startTlsProxy(servers: string[]) {
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-proxy-'));
  const write = (name: string, text: string) => {
    writeFileSync(join(folder, name), text);
    return join(folder, name);
  };
  const { caCert, serverCert, serverKey } = await (await smallAuthority()).serverCertificate('127.0.0.1');
  const certificate = write('certificate', serverCert);
  const key = write('key', serverKey);
  const ports = await Promise.all(servers.map(freePort));
  const settings = nginxSettings(
    folder,
    servers.map((server, index) => [
      `listen 127.0.0.1:${ports[index]} ssl;`,
      `ssl_certificate ${certificate};`,
      `ssl_certificate_key ${key};`,
      'error_page 497 301 https://$http_host$request_uri;',
      'proxy_set_header Host $http_host;',
      `location / { proxy_pass ${server}; }`,
      `location /share/ { proxy_pass ${server}/; }`,
    ]),
  );
  const args = ['-c', write('settings', settings.join('\n'))];
  const proxy = await startServer(NGINX, args, ports.at(-1)!, join(folder, 'errors'));
  return {
    urls: ports.map((port) => `https://127.0.0.1:${port}`),
    caFile: write('ca.pem', caCert),
    async stop() {
      await proxy.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
