/*
 * Checks the rules for stored sync data: bounds of settings, which upload counts as later, and
 * when the replicas' client certificate is kept or issued anew. The certificate tests share one
 * authority and the one stored certificate record, so a test that depends on that record stores
 * its own first.
 */
import { X509Certificate } from 'node:crypto';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { HOUR } from '../certificate/expiry';
import { issueCertificate, type KeyAndCertificate } from '../certificate/issue';
import { database } from '../core/database';
import { ensureSyncCert, issueSyncClientCert } from './certificate';
import { fingerprintPem } from './key-pair';
import { clampValidityDays, getSyncCert, isLater, saveSettings, setState, setSyncCert } from './store';

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('../certificate/key-pair', () => import('../../test/short-key-pairs'));

let ca: KeyAndCertificate;
const hoursFromNow = (hours: number) => new Date(Date.now() + hours * HOUR);
/**
 * Valid for 9999 hours, well beyond the 90 days (2160 hours) that a client certificate may be
 * asked for.
 */
const newAuthority = () =>
  issueCertificate({
    purpose: 'authority',
    commonName: 'KVR Root CA',
    notBefore: hoursFromNow(-1),
    notAfter: hoursFromNow(9999),
  });

beforeAll(async () => {
  await database.init();
  ca = await newAuthority();
});
afterAll(() => database.close());

test('a validity is a whole number of days within bounds', () => {
  // Whatever is not a whole number of at least 1 falls back to 7, while 365 is cut to 90. The text
  // '30' is converted and accepted.
  expect([0, -5, 2.5, 'x', undefined, '30', 365].map(clampValidityDays)).toEqual([7, 7, 7, 7, 7, 30, 90]);
});

test('settings are stored as they will be used', () => {
  expect(saveSettings({ credentialId: '3', path: ' kvr/master.dat ' })).toEqual({
    credentialId: 3,
    path: 'kvr/master.dat',
    validityDays: 7,
  });
  expect(() => saveSettings({ credentialId: 0, path: 'a' })).toThrow('缺少参数 credentialId');
  expect(() => saveSettings({ credentialId: 3, path: 'a b' })).toThrow('云端路径仅允许字母');
  expect(() => saveSettings({ credentialId: 3, path: '/a' })).toThrow('云端路径不能以 / 开头');
});

/**
 * For one-digit days; a larger number would not give a valid date.
 */
const day = (number: number) => `2026-01-0${number}T08:00:00.000Z`;

test.each([
  ['the next one', { seq: 6, createdAt: day(3) }, true],
  ['the same one, read again', { seq: 5, createdAt: day(2) }, false],
  ['an older copy', { seq: 4, createdAt: day(1) }, false],
  ['one of a primary from a backup', { seq: 4, createdAt: day(3) }, true],
  ['one of a primary from a backup with the same number', { seq: 5, createdAt: day(3) }, true],
  ['the next one, by a clock that is behind', { seq: 6, createdAt: day(1) }, true],
  ['one without a readable time', { seq: 4, createdAt: 'x' }, false],
])('later than the fifth upload, of the second day: %s', (_, upload, expected) => {
  // The last upload is number 5 of day 2. A higher number is enough, whatever its date; otherwise
  // the date must be later. An unreadable date parses to NaN, which compares as not later.
  setState({ seq: 5, latest: { seq: 5, createdAt: day(2) } });
  expect(isLater(upload)).toBe(expected);
  // What an earlier version has stored.
  setState({ seq: 5 });
  // Without `latest` there is no date to compare, so number 4 of day 3 is no longer taken as
  // later.
  expect(isLater(upload)).toBe(upload.seq > 5);
});

test('replicas present a client certificate of the authority', async () => {
  const { cert } = await issueSyncClientCert(ca, 30);
  const certificate = new X509Certificate(cert);
  expect(certificate.subject).toBe('CN=KVR Controller');
  expect(certificate.keyUsage).toEqual(['1.3.6.1.5.5.7.3.2']);
  expect(certificate.verify(new X509Certificate(ca.cert).publicKey)).toBe(true);
  // The certificate outlasts the 30 days asked for by one. Rounding absorbs the moments that pass
  // during the test.
  expect(Math.round((Date.parse(certificate.validTo) - Date.now()) / HOUR)).toBe(31 * 24);
});

// With 7 days promised, 168.1 hours left are enough and 167.9 are not. The third has 720 hours
// left but was issued for 30 days, and is replaced because the setting is now 7.
test.each([
  [7, 7 * 24 + 0.1, true],
  [7, 7 * 24 - 0.1, false],
  [30, 30 * 24, false],
])(
  'a certificate for %i days with %f hours left, where 7 days are promised: kept is %s',
  async (days, hours, kept) => {
    const issued = await issueCertificate({
      purpose: 'client',
      commonName: 'KVR Controller',
      notBefore: hoursFromNow(-1),
      notAfter: hoursFromNow(hours),
      issuer: ca,
    });
    // The fingerprint matches the authority, so that only the days and the remaining hours can
    // decide.
    setSyncCert({ ...issued, issuedAt: '', days, caFp: fingerprintPem(ca.cert) });
    const current = await ensureSyncCert(ca, 7);
    expect(current.cert === issued.cert).toBe(kept);
    // Kept or new, the certificate returned must also be the one stored.
    expect(getSyncCert()).toEqual(current);
  },
);

test('a new authority issues a new certificate', async () => {
  const before = await ensureSyncCert(ca, 90);
  const after = await ensureSyncCert(await newAuthority(), 90);
  expect(after.caFp).not.toBe(before.caFp);
});
