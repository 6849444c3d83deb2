// Loaded into a console that a test has started: its keys then have 2048 bits and take a tenth of the time.
import { generateKeyPair } from 'node:crypto';
import { promisify } from 'node:util';

const generate = promisify(generateKeyPair);
Object.defineProperty(generateKeyPair, promisify.custom, {
  value: (/** @type {'rsa'} */ type, /** @type {object} */ options) =>
    generate(type, { ...options, modulusLength: 2048 }),
});
