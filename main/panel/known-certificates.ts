import { normalizeFingerprint, normalizeHost } from '../browser/panel-certificates';
import { hostOf } from '../core/address';
import { appendLine, dataPath, readLines } from '../core/files';
import { logger } from '../core/logger';

/** A line for each self-signed panel: `host:port` and the SHA-256 fingerprint of its certificate. */
export const knownCertificatesPath = () => dataPath('panel_certificates');

const placeOf = (host: string, port: number) => `${normalizeHost(host)}:${port}`;

const entries = () =>
  readLines(knownCertificatesPath()).map((text, index) => {
    const [name, fingerprint = ''] = text.trim().split(/\s+/);
    return {
      line: index + 1,
      place: normalizeHost(name),
      fingerprint: normalizeFingerprint(fingerprint) ?? fingerprint,
    };
  });

/** The certificates that this port alone has shown, of all ports of its host. */
export function certificatesOnlyOf(host: string, port: number): string[] {
  const own = placeOf(host, port);
  const ofHost = entries().filter(({ place }) => hostOf(place) === hostOf(own));
  const ofOthers = ofHost.filter(({ place }) => place !== own).map(({ fingerprint }) => fingerprint);
  return ofHost.map(({ fingerprint }) => fingerprint).filter((shown) => !ofOthers.includes(shown));
}

/** A panel's first certificate is written down; from then on the panel must show that one, else this throws. */
export function checkPanelCertificate(host: string, port: number, fingerprint: string): void {
  const place = placeOf(host, port);
  const known = entries().filter((entry) => entry.place === place);
  if (known.some((entry) => entry.fingerprint === fingerprint)) return;
  if (known.length)
    throw new Error(
      `面板 ${place} 的证书已改变，登录已中止，未发送任何凭据。` +
        `原指纹: ${known.map((entry) => entry.fingerprint).join('、')}；新指纹: ${fingerprint}。` +
        `如果确认面板更换过证书，请删除 ${knownCertificatesPath()} 的第 ${known.map(({ line }) => line).join('、')} 行后重试`,
    );
  appendLine(knownCertificatesPath(), `${place} ${fingerprint}`);
  logger.info('面板证书信任', `首次连接 ${place}，已记录其证书指纹 ${fingerprint}`);
}
