import { isFault } from '@bridge/fault';

/** Each pattern is tried on an error's name, its code and its message. */
const REASONS: [pattern: RegExp, reason: string][] = [
  [/^ECONNREFUSED$/, '连接被拒绝'],
  [/^(ECONNRESET|EPIPE)$/, '连接中断'],
  [/^ETIMEDOUT$/, '连接超时'],
  [/^(ENOTFOUND|EAI_AGAIN)$/, '找不到主机'],
  [/^(EHOSTUNREACH|ENETUNREACH)$/, '网络不可达'],
  [/^CERT_(HAS_EXPIRED|NOT_YET_VALID)$/, '对方证书不在有效期内'],
  [/^ERR_TLS_CERT_ALTNAME_INVALID$/, '对方证书与地址不符'],
  [/^ERR_.*ALERT_(UNKNOWN_CA|BAD_CERTIFICATE|CERTIFICATE_|DECRYPT_ERROR)/, '对方不信任本控制台的证书'],
  [/^Unexpected server response: 40[45]$/, '对方不提供此连接，程序版本可能较低'],
  [/^Unexpected server response/, '对方拒绝了连接'],
  [/^ERR_SSL_(WRONG_VERSION_NUMBER|PACKET_LENGTH_TOO_LONG)$/, '对方不是 HTTPS 服务'],
  [/^ERR_INVALID_CHAR$/, '密钥等内容含有中文或其他无效字符'],
  [/^HPE_INVALID_CONSTANT$/, '对方不是 HTTP 服务'],
  [/^ERR_INVALID_URL$|^Custom endpoint /, '地址无效，应是以 http:// 或 https:// 开头的完整地址'],
  [
    /^PublicEndpointForbidden$/,
    '该阿里云账号不能使用公网 Endpoint，请给存储桶绑定域名：例如绑定 files.example.com 后，Endpoint 填 https://example.com，Bucket 填 files',
  ],
  // These are what SFTP servers say.
  [/^No such file/, '文件或文件夹不存在'],
  [/^Permission denied$/, '没有权限'],
  [/^Bad message$/, '文件名过长或无效'],
  [/^Failure$/, '服务器没有说明原因'],
  [/^listen EACCES\b/, '没有使用该端口的权限'],
  [/^(file is not a database|database disk image is malformed)$/, '文件已损坏'],
  [/^ENAMETOOLONG\b/, '文件名过长'],
  [/^ENOSPC\b/, '本机磁盘空间不足'],
  // Connections fail with these codes too; only a file's message begins with the code.
  [/^EBUSY: |^(EPERM|EACCES): .*, rename /, '文件正被其他程序占用，请稍后重试'],
  [/^EACCES: /, '没有访问本机文件的权限'],
  [/^ENOENT: /, '本机文件不存在'],
  [/^ENOTDIR: /, '本机路径不是文件夹'],
];

const UNTRUSTED = /SELF_SIGNED_CERT|^UNABLE_TO_(VERIFY|GET_ISSUER)|^CERT_SIGNATURE_FAILURE$/;

/** Why a storage refuses, by the status of its answer. */
export const STATUS_REASONS: Record<number, string> = {
  401: '认证失败，请检查用户名和密码',
  403: '没有权限执行该操作',
  404: '资源不存在',
  409: '目标已存在或父目录不存在',
  412: '目标已存在',
  413: '文件大小超过服务器限制，请调小文件或调整服务端上传限制',
  507: '服务器存储空间不足',
};

/** What the clients of storages say when the answer names no reason that they understand. */
const UNNAMED = /^UnknownError$|XML parse error|^Invalid response: \d/;

export function statusOf(error: unknown): number | undefined {
  const { $metadata, status } = error as { $metadata?: { httpStatusCode?: number }; status?: number };
  return $metadata?.httpStatusCode ?? status;
}

export function statusReason(status: number): string {
  const others = [
    '对方不是存储服务，请检查地址',
    '服务器已改用其他地址，请检查是否应为 https://',
    '服务器拒绝了请求',
    '服务器出错',
  ];
  return `${STATUS_REASONS[status] ?? others[Math.floor(status / 100) - 2]}（HTTP ${status}）`;
}

/** A WebDAV client follows a redirect, but takes no login along to https:// or to another host. */
export function lostLoginReason(error: unknown): string | undefined {
  const { response } = error as { response?: Partial<Response> };
  if (!response?.redirected || response.status !== 401) return undefined;
  return `地址跳转后登录信息丢失，请改用 ${new URL(response.url!).origin}`;
}

function knownReason(error: NodeJS.ErrnoException, untrusted: string): string | undefined {
  const { name, code = '', message } = error;
  if (UNTRUSTED.test(code)) return untrusted;
  return REASONS.find(([pattern]) => [name, code, message].some((text) => pattern.test(text)))?.[1];
}

/**
 * Why a connection or a local file failed, in the operator's language and with the system's own message. Whom the
 * certificate should come from depends on the peer.
 */
export function reasonOf(error: unknown, untrusted = '对方证书不是本控制台签发的'): string {
  const { code, message } = error as NodeJS.ErrnoException;
  const status = statusOf(error);
  if (status && UNNAMED.test(message)) return lostLoginReason(error) ?? statusReason(status);
  const reason = knownReason(error as Error, untrusted);
  if (isFault(error)) return reason ?? '数据可能有误，详情见系统日志';
  // A host with several addresses fails without a message of its own.
  const detail = message || code || String(error);
  return reason ? `${reason}（${detail}）` : detail;
}

const OUTSIDE = '对方证书不受信任';

/** The same for a server that the console's own authority does not vouch for. */
export const outsideReason = (error: unknown) => reasonOf(error, OUTSIDE);

/** A failure of the system with that reason as its message; any other stays as it is. */
export function translated(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  const reason = isFault(error) ? knownReason(error, OUTSIDE) : outsideReason(error);
  if (!reason || [error.message, String(error)].includes(reason)) return error;
  return new Error(reason, { cause: error });
}
