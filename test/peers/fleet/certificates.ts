import { issueCertificate } from '../../../main/certificate/issue';

const HOUR = 60 * 60_000;

/**
 * An authority with what both ends of a connection need, issued as the console does it but with small keys, so that a
 * unit test need not wait for large ones.
 */
export async function smallAuthority(commonName = 'Test Root') {
  const common = {
    modulusLength: 2048,
    notBefore: new Date(Date.now() - HOUR),
    notAfter: new Date(Date.now() + 24 * HOUR),
  };
  const ca = await issueCertificate({ ...common, purpose: 'authority', commonName });
  const client = await issueCertificate({ ...common, purpose: 'client', commonName: 'Console', issuer: ca });
  return {
    identity: { ...client, caCert: ca.cert },
    async serverCertificate(host: string) {
      const { cert, key } = await issueCertificate({
        ...common,
        purpose: 'server',
        commonName: 'Peer',
        host,
        issuer: ca,
      });
      return { caCert: ca.cert, serverCert: cert, serverKey: key };
    },
  };
}
