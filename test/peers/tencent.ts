/*
 * Checks signed requests against one fixed credential and builds the reply envelopes for success
 * and refusal. `isSigned` computes the signature anew from the headers and the body and compares
 * it with the one sent.
 */
import { createHash, createHmac, randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/** The one credential that the stand-ins of Tencent Cloud's services accept. */
export const TENCENT_CREDENTIAL = {
  type: 'tencent-key',
  config: { secretId: 'AKIDstandin', secretKey: 'tencent-secret' },
};

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');
const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest();

/** Checks a request's TC3-HMAC-SHA256 signature, which all Tencent Cloud services share. */
export function isSigned({ headers }: IncomingMessage, body: string) {
  const { secretId, secretKey } = TENCENT_CREDENTIAL.config;
  // Splits the credential into the ID and the rest, the scope, in the form
  // date/service/tc3_request. Without a matching header the ID stays undefined and the check
  // fails.
  const [, id, scope = '', signature] =
    /Credential=([^/]+)\/(\S+), .*Signature=(\w+)/.exec(headers.authorization ?? '') ?? [];
  // The port is left out, so the client must sign the bare host name. The last line break,
  // together with the join below, makes the blank line that the format requires.
  const signedHeaders = `content-type:${headers['content-type']}\nhost:${headers.host!.split(':')[0]}\n`;
  const canonical = ['POST', '/', '', signedHeaders, 'content-type;host', sha256(body)].join('\n');
  const signed = ['TC3-HMAC-SHA256', headers['x-tc-timestamp'], scope, sha256(canonical)].join('\n');
  // Each part of the scope is hashed with the previous digest as its key, beginning with the
  // prefixed secret.
  const key = scope.split('/').reduce<string | Buffer>(hmac, `TC3${secretKey}`);
  return id === secretId && signature === hmac(key, signed).toString('hex');
}

export const tencentSuccess = (result: object) => ({ Response: { ...result, RequestId: randomUUID() } });

/**
 * A refusal also has status 200; only `Error` in the body tells it from a success.
 */
export const tencentRefusal = (Message: string, Code = 'FailedOperation') => ({
  status: 200,
  body: { Response: { Error: { Code, Message }, RequestId: randomUUID() } },
});
