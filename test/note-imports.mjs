// node --import ./test/note-imports.mjs: writes the address of every module that is imported into the file IMPORTS_FILE.
import { register } from 'node:module';

const hook = `import { appendFileSync } from 'node:fs';
export function load(url, context, next) {
  appendFileSync(${JSON.stringify(process.env.IMPORTS_FILE)}, url + '\\n');
  return next(url, context);
}`;

register(`data:text/javascript,${encodeURIComponent(hook)}`);
