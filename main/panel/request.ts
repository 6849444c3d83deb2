/*
 * Sends one request to the panel and collects the reply. Over HTTPS nothing is written until the
 * handshake is done and, for a self-signed panel, its certificate has been compared with the known
 * ones; only `outgoing.end` lets headers and body go. The response then fills the jar, from which
 * the next request takes its cookies and token. Failures of the connection, the check or the
 * reading all reject through one function that words them for the user.
 */
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import type { RequestOptions } from 'node:https';
import type { TLSSocket } from 'node:tls';
import { membersOf } from '../core/checks';
import { parseJson } from '../core/json';
import { translated } from '../core/reason';
import { readWhole } from '../transport/exchange';
import { requestOutside } from '../transport/outside';
import { originOf, type PanelConfig } from './config';
import type { CookieJar } from './cookie-jar';
import { checkPanelCertificate } from './known-certificates';

const TIMEOUT_MS = 15_000;
const USER_AGENT =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/151.0.0.0 Safari/537.36';

/**
 * Typed as unknown so that `includes` accepts whatever an error carries as its code.
 */
const TLS_CERT_ERROR_CODES: unknown[] = [
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
  'DEPTH_ZERO_SELF_SIGNED_CERT',
  'SELF_SIGNED_CERT_IN_CHAIN',
  'CERT_HAS_EXPIRED',
  'CERT_NOT_YET_VALID',
  'ERR_TLS_CERT_ALTNAME_INVALID',
  'UNABLE_TO_GET_ISSUER_CERT',
  'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
  'CERT_CHAIN_TOO_LONG',
  'HOSTNAME_MISMATCH',
];

export interface PanelReply {
  status: number;
  text: string;
  /** Without members when the body is no JSON object. */
  json: Record<string, unknown>;
}

export interface PanelRequestOptions {
  /** Sent as JSON with POST; without one the request is a GET. */
  body?: object;
  /** How long the connection may stay silent. */
  timeout?: number;
}

function headersOf(config: PanelConfig, jar: CookieJar, payload?: string): OutgoingHttpHeaders {
  // An empty jar gives an empty string, which spreads to nothing below, so no blank cookie header
  // is sent. The entrance `door-1` goes out as `ZG9vci0x`. The length is counted in bytes, as a
  // Chinese character takes three in UTF-8.
  const [cookie, pcsrftoken] = [jar.header(), jar.get('pcsrftoken')];
  return {
    accept: 'application/json, text/plain, */*',
    'accept-language': 'zh',
    origin: originOf(config),
    referer: originOf(config),
    'user-agent': USER_AGENT,
    entrancecode: Buffer.from(config.entrance).toString('base64'),
    currentnode: 'local',
    ...(cookie && { cookie }),
    ...(payload && {
      ...(pcsrftoken && { pcsrftoken }),
      'content-type': 'application/json',
      'content-length': Buffer.byteLength(payload),
    }),
  };
}

function requestFailure(error: Error): unknown {
  const { code, reason } = membersOf(error);
  // The code may sit on the error or on its `reason`.
  const failed = [code, membersOf(reason).code].find((given) => TLS_CERT_ERROR_CODES.includes(given));
  if (!failed) return translated(error);
  return new Error(
    `证书校验失败（${failed}）：面板证书无法验证。若是自签证书（或已过期/域名不匹配），请将协议改选为「自签证书」`,
    { cause: error },
  );
}

/** One request of a login. Every status resolves it; its cookies and its certificate go into the jar. */
export function request(
  config: PanelConfig,
  jar: CookieJar,
  path: string,
  { body, timeout = TIMEOUT_MS }: PanelRequestOptions = {},
): Promise<PanelReply> {
  // An empty object still gives `{}` and so a POST.
  const payload = body && JSON.stringify(body);
  const options: RequestOptions = {
    method: payload ? 'POST' : 'GET',
    headers: headersOf(config, jar, payload),
    timeout,
    // A connection of its own: a resumed TLS session would show no certificate.
    agent: false,
    rejectUnauthorized: !config.selfSigned,
  };
  const outgoing = requestOutside(new URL(path, originOf(config)), options);
  // Kept here until a response arrives, so the jar gets no fingerprint from a panel that was
  // turned down.
  let fingerprint: string | null = null;

  function sendIfKnown(socket: TLSSocket): void {
    try {
      const certificate = socket.getPeerX509Certificate()!;
      fingerprint = certificate.fingerprint256;
      // With `selfSigned` Node accepts any certificate, so this comparison decides, and it must
      // come before `end`. If it throws, the request is destroyed, and its `error` event rejects
      // the promise.
      if (config.selfSigned) checkPanelCertificate(config.host, config.port, certificate);
      outgoing.end(payload);
    } catch (error) {
      outgoing.destroy(error as Error);
    }
  }

  async function read(response: IncomingMessage): Promise<PanelReply> {
    // Cookies and fingerprint are stored before the body is read, so a login whose body breaks off
    // can still name the certificate.
    jar.absorb(response);
    jar.fingerprint = fingerprint;
    const text = String(await readWhole(response));
    return { status: response.statusCode!, text, json: membersOf(parseJson(text)) };
  }

  return new Promise((resolve, reject) => {
    const fail = (error: Error) => reject(requestFailure(error));
    outgoing.on('response', (response) => read(response).then(resolve, fail));
    outgoing.on('error', fail);
    // Node only reports the silence; the request goes on until it is destroyed.
    outgoing.on('timeout', () =>
      outgoing.destroy(new Error(`请求超时（${Math.round(timeout / 1000)}s），请检查地址与端口`)),
    );
    if (!config.https) outgoing.end(payload);
    else
      outgoing.on('socket', (socket) => socket.once('secureConnect', () => sendIfKnown(socket as TLSSocket)));
  });
}
