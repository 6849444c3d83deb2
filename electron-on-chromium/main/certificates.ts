/*
 * Lets the session's callback decide where Chromium would refuse a certificate. DevTools reports
 * the error, the server is contacted a second time to get its certificate, the callback receives a
 * description of it, and the verdict goes back as continue or cancel. With no callback, a failed
 * lookup or a verdict other than ACCEPT, the answer is cancel.
 */
import { X509Certificate } from 'node:crypto';
import { isIP } from 'node:net';
import { connect } from 'node:tls';
import type { DevTools } from '../chromium/devtools';
import { secureServerOf } from './addresses';
import type { WebContents } from './webContents';

export type VerifyCertificate = Parameters<Electron.Session['setCertificateVerifyProc']>[0];

const ACCEPT = 0;
const INVALID_AUTHORITY = -202;
/**
 * Milliseconds without traffic on the connection before the lookup fails.
 */
const PATIENCE = 10_000;

/** The form in which Electron names a certificate. */
const fingerprintOf = (certificate: X509Certificate) =>
  `sha256/${Buffer.from(certificate.fingerprint256.replaceAll(':', ''), 'hex').toString('base64')}`;

/** Chromium tells that a certificate failed, but not which one it is, so the server is asked for it again. */
function certificateOf(hostname: string, port: number): Promise<X509Certificate> {
  // An IPv6 address stands in brackets in a URL, as in [::1], but `connect` takes it bare, as ::1.
  const host = hostname.replace(/^\[|\]$/g, '');
  return new Promise((resolve, reject) => {
    // Verification is off because this certificate has already failed it, and the connection
    // serves only to read it. The server name stays empty for an IP address, as TLS allows only
    // host names there.
    const options = {
      host,
      port,
      servername: isIP(host) ? '' : host,
      rejectUnauthorized: false,
    };
    const connection = connect(options, () => {
      const certificate = connection.getPeerX509Certificate();
      connection.destroy();
      if (certificate) resolve(certificate);
      else reject(new Error('The server showed no certificate.'));
    });
    // The timeout by itself only calls back; destroying the connection with an error raises
    // 'error', which rejects the promise.
    connection.setTimeout(PATIENCE, () => connection.destroy(new Error('The server does not answer.')));
    connection.on('error', reject);
  });
}

function describe(certificate: X509Certificate) {
  // Node puts each attribute on a line of its own, so "O=Example\nCN=example.org" gives
  // "example.org". A name without a CN gives ''.
  const nameIn = (text: string) => /^CN=(.*)$/m.exec(text)?.[1] ?? '';
  // `Date.parse` answers milliseconds, while Electron counts the validity in seconds.
  return {
    data: certificate.toString(),
    fingerprint: fingerprintOf(certificate),
    serialNumber: certificate.serialNumber,
    subjectName: nameIn(certificate.subject),
    issuerName: nameIn(certificate.issuer),
    validStart: Date.parse(certificate.validFrom) / 1000,
    validExpiry: Date.parse(certificate.validTo) / 1000,
  };
}

async function isAccepted(verify: VerifyCertificate, url: string, verificationResult: string) {
  if (!verify) return false;
  const { hostname, port } = secureServerOf(url);
  const certificate = describe(await certificateOf(hostname, port));
  const request = {
    hostname,
    certificate,
    validatedCertificate: certificate,
    isIssuedByKnownRoot: false,
    verificationResult,
    errorCode: INVALID_AUTHORITY,
  };
  // Any other verdict leaves it at Chromium's own, which was to refuse.
  return new Promise<boolean>((answer) => {
    verify(request as unknown as Electron.Request, (verdict) => answer(verdict === ACCEPT));
  });
}

/** Lets the session's application decide about every certificate that Chromium would refuse. */
export async function decideCertificates(contents: WebContents, devtools: DevTools) {
  devtools.on('Security.certificateError', async ({ eventId, errorType, requestURL }) => {
    // The callback is read anew for each error, so one that is set later also counts.
    const accepted = await isAccepted(contents.session.verifyCertificate, requestURL, errorType).catch(
      (error: Error) => {
        console.error(`The certificate of ${requestURL} could not be checked: ${error.message}`);
        return false;
      },
    );
    const action = accepted ? 'continue' : 'cancel';
    await devtools.send('Security.handleCertificateError', { eventId, action }).catch(() => {}); // the page has gone
    if (!accepted) contents.signals.emit('certificate-refused', requestURL, errorType.replace('net::', ''));
  });
  // The listener above is in place first, so no error is missed. Once the override is on, Chromium
  // waits for an answer to each error, which is why a failed check is answered too.
  await devtools.send('Security.enable');
  await devtools.send('Security.setOverrideCertificateErrors', { override: true });
}
