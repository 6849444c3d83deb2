// node --import ./test/bench/note-requests.mjs: writes the path of every outgoing request into the file REQUESTS_FILE.
import { subscribe } from 'node:diagnostics_channel';
import { appendFileSync } from 'node:fs';

subscribe('http.client.request.start', (message) => {
  const { request } = /** @type {{ request: import('node:http').ClientRequest }} */ (message);
  appendFileSync(String(process.env.REQUESTS_FILE), `${request.path}\n`);
});
