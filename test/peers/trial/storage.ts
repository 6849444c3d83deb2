import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { getMimeType } from '../../../main/storage/names';
import { startS3 } from '../s3';
import { APACHE, startWebdav } from '../webdav';
import { startSftp } from './sftp';

const FILES: Record<string, string> = {
  '说明.md': '# 试用存储\n\n这里的文件可以随意预览、下载、改名和删除。\n',
  'logo.svg':
    '<svg xmlns="http://www.w3.org/2000/svg" width="160" height="160"><circle cx="80" cy="80" r="64" fill="teal"/></svg>',
  '官网/index.html': '<!doctype html>\n<title>示例站点</title>\n<h1>欢迎</h1>\n',
  '官网/site.json': '{ "domain": "example.com", "https": true }\n',
  '日志/access.log': '203.0.113.7 "GET / HTTP/1.1" 200 612\n'.repeat(2000),
};

function fillShare(folder: string): void {
  for (const [name, content] of Object.entries(FILES)) {
    const file = join(folder, name);
    mkdirSync(dirname(file), { recursive: true });
    // Apache may work as another user.
    chmodSync(dirname(file), 0o777);
    writeFileSync(file, content);
    chmodSync(file, 0o666);
  }
}

/** The trial console's bucket, its SFTP folder and, on machines with Apache, its WebDAV share, with a few files each. */
export function trialStorage() {
  const servers: { stop(): Promise<void> }[] = [];
  const register = (page: Page, name: string, type: string, config: object) =>
    page.evaluate((given) => api.credentialCreate(given), { name, type, config: JSON.stringify(config) });
  return {
    async start(page: Page): Promise<void> {
      const s3 = await startS3();
      servers.push(s3);
      for (const [key, body] of Object.entries(FILES))
        await fetch(`${s3.config.endpoint}/${s3.config.bucket}/${key}`, {
          method: 'PUT',
          headers: { 'content-type': getMimeType(key) },
          body,
        });
      await register(page, '对象存储', 's3', s3.config);

      const sftp = await startSftp();
      servers.push(sftp);
      fillShare(sftp.files);
      await register(page, '试用文件夹', 'ssh-sftp', sftp.config);

      if (process.platform !== 'linux' || !existsSync(APACHE)) return;
      const share = await startWebdav();
      servers.push(share);
      fillShare(share.files);
      await register(page, '试用网盘', 'webdav', share.config);
    },
    stop: () => Promise.all(servers.map((server) => server.stop())),
  };
}
