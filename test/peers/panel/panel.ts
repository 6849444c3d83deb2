/*
 * Plays a panel's login interface over HTTP or HTTPS. A client fetches the public key with
 * `setting`, sends the encrypted password with `login` and, if there is a secret, a code with
 * `mfalogin`; `newSession` then issues the cookies that `pageFor` checks. Each request runs
 * through `serve`, which records it, waits and sends what `answerTo` chose. Sessions, faults and
 * the captcha flag live inside one call of `startPanel`, so panels do not affect each other.
 */
import { execFileSync } from 'node:child_process';
import {
  constants,
  createDecipheriv,
  generateKeyPair,
  privateDecrypt,
  randomUUID,
  X509Certificate,
  type KeyObject,
} from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createSecureServer, type Server as SecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import { encodeCertificate } from '../../../main/certificate/encode';
import { newKeyPair, type KeyPair } from '../../../main/certificate/key-pair';
import { panelPage } from './page';

const DAY = 24 * 60 * 60_000;
/**
 * `login` compares the decrypted text exactly, so a client that trims the password or encodes it
 * other than as UTF-8 is refused.
 */
const ACCOUNT = { username: 'admin', password: ' 面板 pa55:word ' };

export interface PanelOptions {
  /** With a self-signed certificate. */
  https?: boolean;
  entrance?: string;
  /** With one, the panel asks for a one-time code. */
  mfaSecret?: string;
  /** Milliseconds before each answer. */
  latency?: number;
}

export interface PanelAnswer {
  status?: number;
  cookies?: string[];
  /** An object is sent as JSON. */
  body?: string | object;
}

export type PanelStep = 'setting' | 'login' | 'mfalogin';
/** Another reply, none at all, or one that breaks off. */
export type PanelFault = PanelAnswer | 'silent' | 'cut';

const selfSignedCertificate = ({ publicKey, privateKey }: KeyPair) =>
  encodeCertificate(
    {
      purpose: 'server',
      commonName: `Panel ${randomUUID()}`,
      host: '127.0.0.1',
      notBefore: new Date(Date.now() - DAY),
      notAfter: new Date(Date.now() + 30 * DAY),
    },
    publicKey,
    privateKey,
  );

/**
 * Takes three Base64 parts joined by colons: the AES key sealed with RSA, the IV and the sealed
 * password. Whatever fails on the way gives null, which `login` treats like a wrong password.
 */
function openEnvelope(envelope: string, privateKey: KeyObject): string | null {
  try {
    const [sealedKey, iv, sealed] = envelope.split(':').map((part) => Buffer.from(part, 'base64'));
    // Node refuses to remove PKCS#1 v1.5 padding itself: 00 02, bytes that are not zero, 00.
    const padded = privateDecrypt({ key: privateKey, padding: constants.RSA_NO_PADDING }, sealedKey!);
    // The bytes 00 02 read as one big-endian number make 2.
    if (padded.readUInt16BE() !== 2) return null;
    // The search for the zero byte starts at 2 to pass over the leading 00. What follows must be
    // 16 bytes long, or the decipher throws.
    const decipher = createDecipheriv('aes-128-cbc', padded.subarray(padded.indexOf(0, 2) + 1), iv!);
    return Buffer.concat([decipher.update(sealed!), decipher.final()]).toString();
  } catch {
    return null;
  }
}

/** The codes of this step and the one before, which may have ended on the way. */
const validCodes = (secret: string) =>
  execFileSync('oathtool', ['--totp', '--base32', '--window=1', '--now=30 seconds ago', secret], {
    encoding: 'utf8',
  }).match(/\d{6}/g)!;

const refusal = (message: string): PanelAnswer => ({ body: { code: 406, message } });

export type Panel = Awaited<ReturnType<typeof startPanel>>;

/** A 1Panel v2 on loopback: its login interface, and a page that shows whether the browser is logged in. */
export async function startPanel({
  https = false,
  entrance = '',
  mfaSecret = '',
  latency = 0,
}: PanelOptions = {}) {
  // This key is for passwords only. The certificate has a pair of its own, so changing it leaves
  // `publicPem` valid.
  const { publicKey, privateKey } = await promisify(generateKeyPair)('rsa', { modulusLength: 2048 });
  const publicPem = publicKey.export({ type: 'spki', format: 'pem' }) as string;
  let pair = https ? await newKeyPair(2048) : undefined;
  let certificate = pair && (await selfSignedCertificate(pair));
  const requests: { path: string; headers: IncomingHttpHeaders; body: string }[] = [];
  // A fault stays in force until it is taken out of the map, and its step does not run meanwhile.
  const faults = new Map<PanelStep, PanelFault>();
  /** The token of each session. */
  const sessions = new Map<string, string>();
  const mfaSessions = new Set<string>();
  let needCaptcha = false;

  function newSession(): PanelAnswer {
    // Decoding would change the first and fail on the second.
    const [session, token] = [`${randomUUID()}%2B`, `${randomUUID()}%`];
    sessions.set(session, token);
    // The last cookie expires `psession` for the path /api alone. Cookies differ by name, domain
    // and path, so the one for / survives, but a client that goes by name alone loses its session.
    return {
      cookies: [
        `psession=${session}; Path=/; HttpOnly`,
        `pcsrftoken=${token}; Path=/`,
        'psession=; Path=/api; Max-Age=0',
      ],
      body: { code: 200, data: { name: ACCOUNT.username, mfaStatus: 'Disable' } },
    };
  }

  const steps: Record<PanelStep, (given: Record<string, string>) => PanelAnswer> = {
    // Base64 may contain `+`, `/` and `=`, hence the second encoding; a client has to undo both.
    setting: () => ({
      cookies: [`panel_public_key=${encodeURIComponent(btoa(publicPem))}; Path=/`],
      body: { code: 200, data: { language: 'zh', needCaptcha } },
    }),
    login({ name, password = '' }) {
      // After one failure even the right password is refused, until `forgetFailures` is called.
      if (needCaptcha) return refusal('ErrCaptchaCode');
      // The flag is both the result of this attempt and the memory of it for the next one.
      needCaptcha = name !== ACCOUNT.username || openEnvelope(password, privateKey) !== ACCOUNT.password;
      if (needCaptcha) return refusal('ErrAuth');
      if (!mfaSecret) return newSession();
      const mfaSession = randomUUID();
      mfaSessions.add(mfaSession);
      return { body: { code: 200, data: { mfaStatus: 'Enable', mfaSession } } };
    },
    // `delete` tells whether the id was pending and uses it up, so a wrong code means starting
    // again from `login`. It comes first, so an unknown id never runs `oathtool`.
    mfalogin: ({ code = '', sessionID = '' }) =>
      mfaSessions.delete(sessionID) && validCodes(mfaSecret).includes(code)
        ? newSession()
        : refusal('ErrMFA'),
  };

  function pageFor({ cookie = '' }: IncomingHttpHeaders): string {
    // The name must start the header or follow `; `, so a longer name that ends the same does not
    // match. The value is left undecoded, as `sessions` holds it.
    const valueOf = (name: string) => new RegExp(`(?:^|; )${name}=([^;]*)`).exec(cookie)?.[1] ?? '';
    // An unknown session gives undefined, which never equals the string from the cookie, so a
    // browser without cookies is not logged in.
    return panelPage(sessions.get(valueOf('psession')) === valueOf('pcsrftoken'));
  }

  function answerTo(path: string, headers: IncomingHttpHeaders, body: string): PanelFault {
    if (path === `/${entrance}`) return { body: pageFor(headers) };
    const step = /^\/api\/v2\/core\/auth\/(setting|login|mfalogin)$/.exec(path)?.[1] as PanelStep | undefined;
    // This check precedes the faults: a request without the right entrance code gets 404 even
    // where a fault is set.
    if (!step || headers.entrancecode !== btoa(entrance)) return { status: 404 };
    return faults.get(step) ?? steps[step](JSON.parse(body || '{}'));
  }

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const received = { path: request.url!, headers: request.headers, body: '' };
    // Recorded before the body is read, so a request shows up even if it breaks off or gets no
    // answer. The body is filled in later on the same object.
    requests.push(received);
    received.body = await text(request).catch(() => '');
    await pause(latency);
    const answer = answerTo(received.path, received.headers, received.body);
    if (answer === 'silent') return;
    // Destroying the response in the callback of `write` lets the beginning of the JSON go out
    // first.
    if (answer === 'cut') return void response.write('{"code":', () => response.destroy());
    const { status = 200, cookies = [], body = '' } = answer;
    const isJson = typeof body !== 'string';
    response.writeHead(status, {
      'set-cookie': cookies,
      'content-type': `${isJson ? 'application/json' : 'text/html'}; charset=utf-8`,
      'cache-control': 'no-store',
    });
    response.end(isJson ? JSON.stringify(body) : body);
  }

  // A function, because `changeCertificate` replaces both variables and needs their present
  // values.
  const identity = () => ({ key: pair!.privateKey, cert: certificate! });
  const server = https ? createSecureServer(identity(), serve) : createServer(serve);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  const config = { https, selfSigned: https, host: '127.0.0.1', port, entrance, ...ACCOUNT, mfaSecret };

  return {
    origin: `${https ? 'https' : 'http'}://127.0.0.1:${port}`,
    /** What logs in to this panel. */
    config,
    /** For `credentialCreate`. */
    credential: (name: string, changes: Partial<typeof config> = {}) => ({
      name,
      type: 'panel-1panel-v2',
      config: { ...config, ...changes },
    }),
    publicPem,
    requests,
    faults,
    sessions,
    /** As after half an hour: a wrong password no longer asks for a captcha. */
    forgetFailures: () => void (needCaptcha = false),
    certificate: () => new X509Certificate(certificate!),
    /** A renewal keeps the key. */
    async changeCertificate({ renewal = false } = {}): Promise<void> {
      if (!renewal) pair = await newKeyPair(2048);
      certificate = await selfSignedCertificate(pair!);
      // Needs a panel started with `https`. The new context applies to new handshakes only, so
      // open connections are closed to make clients meet the new certificate.
      (server as SecureServer).setSecureContext(identity());
      server.closeAllConnections();
    },
    async stop(): Promise<void> {
      // The server emits `close` only after its last connection has ended, and a `silent` answer
      // would hold one open.
      server.closeAllConnections();
      await once(server.close(), 'close');
    },
  };
}
