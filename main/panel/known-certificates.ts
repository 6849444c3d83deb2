import { createHash, type X509Certificate } from 'node:crypto';
import { normalizeFingerprint, normalizeHost } from '../browser/panel-certificates';
import { hostOf } from '../core/address';
import { appendLine, dataPath, readLines, replaceLine } from '../core/files';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';

const TITLE = '面板证书信任';

/** A line for each self-signed panel: `host:port`, and the SHA-256 fingerprints of its certificate and of its key. */
export const knownCertificatesPath = () => dataPath('panel_certificates');

const placeOf = (host: string, port: number) => `${normalizeHost(host)}:${port}`;

const keyFingerprintOf = ({ publicKey }: X509Certificate) =>
  normalizeFingerprint(
    createHash('sha256')
      .update(publicKey.export({ type: 'spki', format: 'der' }))
      .digest('hex'),
  )!;

const entries = () =>
  readLines(knownCertificatesPath()).map((text, index) => {
    const [name, fingerprint = '', ...rest] = text.trim().split(/\s+/);
    const key = normalizeFingerprint(rest[0]);
    return {
      line: index + 1,
      place: normalizeHost(name),
      fingerprint: normalizeFingerprint(fingerprint) ?? fingerprint,
      /** Null in a line of an earlier version. */
      key,
      note: key ? rest.slice(1) : rest,
    };
  });

/** The certificates that this port alone has shown, of all ports of its host. */
export function certificatesOnlyOf(host: string, port: number): string[] {
  const own = placeOf(host, port);
  const ofHost = entries().filter(({ place }) => hostOf(place) === hostOf(own));
  const ofOthers = ofHost.filter(({ place }) => place !== own).map(({ fingerprint }) => fingerprint);
  return ofHost.map(({ fingerprint }) => fingerprint).filter((shown) => !ofOthers.includes(shown));
}

/** The panel is known, whether or not the file can be written. */
function update({ line, place, note }: ReturnType<typeof entries>[number], fingerprint: string, key: string) {
  try {
    replaceLine(knownCertificatesPath(), line, [place, fingerprint, key, ...note].join(' '));
    logger.info(TITLE, `已更新 ${place} 的证书指纹 ${fingerprint}`);
  } catch (error) {
    logger.warning(TITLE, `未能更新 ${place} 的证书指纹: ${messageOf(error)}`);
  }
}

/**
 * A panel's first certificate is written down with its key; from then on the panel must show that one or, once it is
 * renewed, another with the same key, else this throws.
 */
export function checkPanelCertificate(host: string, port: number, certificate: X509Certificate): void {
  const place = placeOf(host, port);
  const fingerprint = certificate.fingerprint256;
  const key = keyFingerprintOf(certificate);
  const known = entries().filter((entry) => entry.place === place);
  const same =
    known.find((entry) => entry.fingerprint === fingerprint) ?? known.find((entry) => entry.key === key);
  if (same) {
    if (same.fingerprint !== fingerprint || same.key !== key) update(same, fingerprint, key);
    return;
  }
  if (known.length)
    throw new Error(
      `面板 ${place} 的证书已改变，登录已中止，未发送任何凭据。` +
        `原指纹: ${known.map((entry) => entry.fingerprint).join('、')}；新指纹: ${fingerprint}。` +
        `如果确认面板更换过证书，请删除 ${knownCertificatesPath()} 的第 ${known.map(({ line }) => line).join('、')} 行后重试`,
    );
  appendLine(knownCertificatesPath(), `${place} ${fingerprint} ${key}`);
  logger.info(TITLE, `首次连接 ${place}，已记录其证书指纹 ${fingerprint}`);
}
