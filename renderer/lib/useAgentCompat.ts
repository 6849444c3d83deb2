import type { TransportResult } from '@bridge/transport';

export const LEGACY_AGENT_PYTHON_MESSAGE =
  '当前被控版本较低，暂不支持 Python 环境管理。请先升级被控程序后再试';
export const LEGACY_AGENT_JAVA_MESSAGE = '当前被控版本较低，暂不支持 Java 环境管理。请先升级被控程序后再试';
export const LEGACY_AGENT_BUN_MESSAGE = '当前被控版本较低，暂不支持 Bun 环境管理。请先升级被控程序后再试';
export const LEGACY_AGENT_LOGS_CLEAN_MESSAGE =
  '当前被控版本较低，暂不支持清理容器日志。请先升级被控程序后再试';
export const LEGACY_AGENT_TIMESYNC_MESSAGE = '当前被控版本较低，暂不支持时间校准。请先升级被控程序后再试';
export const LEGACY_AGENT_DNSSWITCH_LINE_MESSAGE =
  '当前 L2 版本较低，暂不支持分线路解析与保底 IP。请先升级 L2 程序后再试';

/** Whether the server is too old to know the path: it then replies in plain text, which arrives as base64. */
export function isLegacyAgentResponse(result: TransportResult | null | undefined): boolean {
  return (result?.status === 404 || result?.status === 405) && typeof result.body === 'string';
}
