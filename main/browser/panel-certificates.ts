import { app, type Session } from 'electron';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { parseUrl } from '../core/urls';

const MAX_PINS = 5;
const ACCEPT = 0;
const ASK_THE_PLATFORM = -3;

/** Fingerprints of self-signed panels by host name, oldest first. */
const pins = new Map<string, string[]>();

export const normalizeHost = (host: unknown) => (typeof host === 'string' ? host.trim().toLowerCase() : '');

/** A SHA-256 fingerprint, as hexadecimal or as "sha256/" and base64, to pairs in upper case; null for anything else. */
export function normalizeFingerprint(fingerprint: unknown): string | null {
  if (typeof fingerprint !== 'string') return null;
  // Node reads the URL-safe alphabet as well.
  const hex = fingerprint.startsWith('sha256/')
    ? Buffer.from(fingerprint.slice('sha256/'.length), 'base64').toString('hex')
    : fingerprint.replaceAll(':', '');
  return /^[0-9a-f]{64}$/i.test(hex) ? hex.toUpperCase().match(/../g)!.join(':') : null;
}

export function trustPanelCert({ host, fingerprint }: { host: unknown; fingerprint: unknown }): void {
  const [name, pin] = [normalizeHost(host), normalizeFingerprint(fingerprint)];
  if (!name || !pin) return;
  const others = (pins.get(name) ?? []).filter((known) => known !== pin);
  pins.set(name, [...others, pin].slice(-MAX_PINS));
}

export function untrustPanelCert(host: unknown, fingerprints: readonly string[]): void {
  const name = normalizeHost(host);
  pins.set(
    name,
    (pins.get(name) ?? []).filter((pin) => !fingerprints.includes(pin)),
  );
}

function isPinned(host: string, reported: string): boolean {
  const fingerprint = normalizeFingerprint(reported);
  if (!fingerprint || !pins.get(normalizeHost(host))?.includes(fingerprint)) return false;
  logger.info('面板证书信任', `放行 ${host} ${fingerprint.slice(0, 17)}...`);
  return true;
}

/** Accepts the certificates of panels that were logged in to; all others are verified as on any site. */
export function initPanelCertTrust(session: Session): void {
  session.setCertificateVerifyProc(({ hostname, certificate }, decide) => {
    let verdict = ASK_THE_PLATFORM;
    try {
      if (isPinned(hostname, certificate.fingerprint)) verdict = ACCEPT;
    } catch (error) {
      logger.warning('面板证书信任', `校验异常: ${messageOf(error)}`);
    }
    decide(verdict);
  });
  // The session remembers its verdicts: a certificate that it refused before the pin is not put to the check again.
  app.on('certificate-error', (event, page, url, _error, certificate, decide) => {
    if (page.session !== session || !isPinned(parseUrl(url)?.hostname ?? '', certificate.fingerprint)) return;
    event.preventDefault();
    decide(true);
  });
}
