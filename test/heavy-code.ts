import { existsSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';

/** By a part of its address. */
const IN_MAIN_PROCESS = {
  S3: '/@aws-sdk/',
  WebDAV: '/webdav/',
  Tencent: '/tencentcloud-sdk',
  COS: '/cos-nodejs-sdk',
  Aliyun: '/@alicloud/',
  SSH: '/ssh2/',
  ACME: '/acme-client/',
  SPICE: '/chunks/session-',
};

/** By a text that only it has: the bundler may put it into any file. */
const IN_WINDOW = {
  charts: 'getDatasetMeta',
  terminal: 'xterm-char-measure-element',
  Markdown: 'blockquote_open',
  catalogue: 'MYSQL_ROOT_PASSWORD',
};

const foundIn = (text: string, marks: Record<string, string>) =>
  Object.keys(marks).filter((name) => text.includes(marks[name]!));

/** The environment of a console that writes the address of each module it imports into a file. */
export const notingImports = (file: string) => ({
  IMPORTS_FILE: file,
  NODE_OPTIONS: `--import ${new URL('./note-imports.mjs', import.meta.url).href}`,
});

export const heavyCodeInMainProcess = (importsFile: string) =>
  foundIn(readFileSync(importsFile, 'utf8'), IN_MAIN_PROCESS);

export async function heavyCodeInWindow(page: Page): Promise<string[]> {
  const devtools = await page.context().newCDPSession(page);
  const files: string[] = [];
  devtools.on(
    'Debugger.scriptParsed',
    ({ url }) => url.startsWith('file:') && files.push(fileURLToPath(url)),
  );
  // Reports every script that the page has by now.
  await devtools.send('Debugger.enable');
  await devtools.detach();
  const sources = files.filter(existsSync).map((file) => readFileSync(file, 'utf8'));
  return foundIn(sources.join('\n'), IN_WINDOW);
}
