import { faKey, faLock } from '@fortawesome/free-solid-svg-icons';
import type { AuthorityExpiry } from '@bridge/node';

/**
 * Null: off. True: on, and this device decrypts. False: on, and only the recovery password helps. Undefined: not
 * known.
 */
export type Encryption = boolean | null | undefined;

const CRYPTO = { kind: 'crypto', icon: faKey } as const;
const CERT = { kind: 'cert', icon: faLock } as const;

function cryptoItem(encryption: Encryption) {
  if (encryption === undefined) return { ...CRYPTO, tone: 'idle', text: '尚不清楚数据是否加密存储' };
  if (encryption === null)
    return { ...CRYPTO, tone: 'idle', text: '暂未开启加密存储，数据裸奔中~ 建议开启哦 (｡•́︿•̀｡)' };
  return encryption
    ? { ...CRYPTO, tone: 'ok', text: '数据加密已开启，本设备自动解密 (๑•̀ㅂ•́)و✧' }
    : { ...CRYPTO, tone: 'bad', text: '数据已加密，当前设备无法解密，请使用恢复密钥 (´；ω；`)' };
}

const certItem = ({ isExpired }: AuthorityExpiry) =>
  isExpired
    ? { ...CERT, tone: 'bad', text: 'mTLS 证书已过期，通信可能受影响 (•́へ•́)' }
    : { ...CERT, tone: 'ok', text: 'mTLS 安全通信证书正常 (´▽`ʃ♡ƪ)' };

/** The notices that the banner shows in turn. */
export const statusItems = (encryption: Encryption, authority: AuthorityExpiry | undefined) =>
  encryption === false || !authority
    ? [cryptoItem(encryption)]
    : [cryptoItem(encryption), certItem(authority)];

export type StatusKind = ReturnType<typeof statusItems>[number]['kind'];
