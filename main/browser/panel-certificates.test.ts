/*
 * Checks which certificates the browser accepts for a panel, by calling the two hooks that
 * initPanelCertTrust installs: the session's verify procedure and the app's handler for
 * certificate errors. Fingerprints come in several spellings and have to be reduced to one before
 * they can be compared, which the first test covers. The pins are kept by the module and outlive a
 * test, so the later tests use host names of their own.
 */
import { createHash } from 'node:crypto';
import { app, type Certificate, type Session } from 'electron';
import { expect, test, vi } from 'vitest';
import {
  initPanelCertTrust,
  normalizeFingerprint,
  trustPanelCert,
  untrustPanelCert,
} from './panel-certificates';

vi.mock('electron', () => import('../../test/electron-stub'));

// Its base64 has both characters that the URL-safe alphabet writes differently.
const digest = createHash('sha256').update('panel 3').digest();
/**
 * The form to which every accepted spelling is brought: capital hexadecimal pairs joined by
 * colons, 32 of them for SHA-256.
 */
const pairs = digest.toString('hex').toUpperCase().match(/../g)!.join(':');

// A SHA-1 digest has 20 bytes instead of 32 and is refused in either notation, as is a value that
// is not text.
test.each([
  ['as the session reports it', `sha256/${digest.toString('base64')}`, pairs],
  ['in the URL-safe alphabet', `sha256/${digest.toString('base64url')}`, pairs],
  ['as hexadecimal pairs', pairs.toLowerCase(), pairs],
  ['of a SHA-1 digest', 'ab:'.repeat(20).slice(0, -1), null],
  ['of a SHA-1 digest in base64', `sha256/${digest.subarray(0, 20).toString('base64')}`, null],
  ['that is no text', 7, null],
])('reads a fingerprint %s', (_how, given, expected) => {
  expect(normalizeFingerprint(given)).toBe(expected);
});

test('accepts the last five certificates of a panel, and leaves every other to the platform', () => {
  let verify: Parameters<Session['setCertificateVerifyProc']>[0];
  const session: Pick<Session, 'setCertificateVerifyProc'> = {
    // Catches the procedure, so that the test can call it as the platform would.
    setCertificateVerifyProc: (given) => void (verify = given),
  };
  initPanelCertTrust(session as Session);
  const verdict = (hostname: string, fingerprint: Buffer) => {
    const decide = vi.fn();
    const certificate = { fingerprint: `sha256/${fingerprint.toString('base64')}` } as Certificate;
    // Answers through the callback: 0 accepts the certificate, -3 leaves the verdict to the
    // platform's own check.
    verify!({ hostname, certificate } as Electron.Request, decide);
    return decide.mock.calls[0]![0];
  };
  const prints = Array.from({ length: 6 }, (_, index) => Buffer.alloc(32, index + 1));
  // Spaces and capitals in the host must not matter, as the verdicts are asked for
  // 'panel.example'.
  const pin = (print: Buffer) =>
    trustPanelCert({ host: ' Panel.Example ', fingerprint: print.toString('hex') });

  prints.slice(0, 5).forEach(pin);
  // Moves to the end of the line: the order is now 1, 2, 3, 4, 0, counted from zero. The sixth
  // certificate therefore pushes out 1, and 0 stays accepted.
  pin(prints[0]!); // is the newest again
  pin(prints[5]!);
  expect(prints.map((print) => verdict('panel.example', print))).toEqual([0, -3, 0, 0, 0, 0]);
  expect(verdict('other.example', prints[5]!)).toBe(-3);

  // Takes back the named fingerprint alone; the others of the same panel remain.
  untrustPanelCert('panel.example', [normalizeFingerprint(prints[5]!.toString('hex'))!]);
  expect([verdict('panel.example', prints[4]!), verdict('panel.example', prints[5]!)]).toEqual([0, -3]);
});

test('accepts a pinned certificate that the session remembers as refused, in that session alone', () => {
  const session = { setCertificateVerifyProc: vi.fn() };
  initPanelCertTrust(session as unknown as Session);
  // The handler that the call above has just registered, hence the last one.
  const [, onError] = vi.mocked(app.on).mock.lastCall as unknown as [string, (...args: unknown[]) => void];
  const isAccepted = (page: object, url: string) => {
    const [preventDefault, decide] = [vi.fn(), vi.fn()];
    onError(
      { preventDefault },
      page,
      url,
      '',
      { fingerprint: `sha256/${digest.toString('base64')}` },
      decide,
    );
    // Both are needed to accept: without preventDefault the platform goes by its own verdict,
    // whatever the callback is told.
    return preventDefault.mock.calls.length > 0 && decide.mock.lastCall?.[0];
  };
  trustPanelCert({ host: 'late.example', fingerprint: pairs });

  // The pin was given for a host without a port and holds on port 8443 too.
  expect(isAccepted({ session }, 'https://late.example:8443/in')).toBe(true);
  expect(isAccepted({ session }, 'https://other.example/')).toBe(false);
  // The same host and certificate, but a page of another session: the pin does not reach beyond
  // the browser's own.
  expect(isAccepted({ session: {} }, 'https://late.example:8443/in')).toBe(false);
});
