import { normalizeFingerprint, normalizeHost } from '../browser/panel-certificates';
import { appendLine, dataPath, readLines } from '../core/files';
import { logger } from '../core/logger';

/** A line for each self-signed panel: `host:port` and the SHA-256 fingerprint of its certificate. */
export const knownCertificatesPath = () => dataPath('panel_certificates');

function entriesOf(place: string) {
  return readLines(knownCertificatesPath()).flatMap((text, index) => {
    const [name, fingerprint = ''] = text.trim().split(/\s+/);
    return normalizeHost(name) === place ? [{ line: index + 1, fingerprint }] : [];
  });
}

/** A panel's first certificate is written down; from then on the panel must show that one, else this throws. */
export function checkPanelCertificate(host: string, port: number, fingerprint: string): void {
  const place = `${normalizeHost(host)}:${port}`;
  const known = entriesOf(place);
  if (known.some((entry) => normalizeFingerprint(entry.fingerprint) === fingerprint)) return;
  if (known.length)
    throw new Error(
      `面板 ${place} 的证书已改变，登录已中止，未发送任何凭据。` +
        `原指纹: ${known.map((entry) => entry.fingerprint).join('、')}；新指纹: ${fingerprint}。` +
        `如果确认面板更换过证书，请删除 ${knownCertificatesPath()} 的第 ${known.map(({ line }) => line).join('、')} 行后重试`,
    );
  appendLine(knownCertificatesPath(), `${place} ${fingerprint}`);
  logger.info('面板证书信任', `首次连接 ${place}，已记录其证书指纹 ${fingerprint}`);
}
