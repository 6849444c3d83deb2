/*
 * Writes the Redis server's state as plain text for the assistant. Server information and
 * configuration are left out when the report lacks them, while the password status and the
 * connection details are always given. The password is used only as a condition and the record's
 * environment is not read, which keeps the secret out of the text.
 */
import type { ContainerInspectRecord } from '@/features/containers/types';
import { connectionAddresses } from '@/features/databases/addresses';
import {
  CONTAINER_NAME,
  CONTAINER_PORT,
  type RedisConfig,
  type RedisInfo,
  type RedisStatusReport,
} from '@/features/databases/redis';
import { formatMaxmemory, orDash } from './figures';

const infoLines = (info: RedisInfo) => [
  `版本：${orDash(info.version)}`,
  `内存使用：${orDash(info.usedMemoryHuman)} / 峰值 ${orDash(info.usedMemoryPeakHuman)}`,
  `连接数：${orDash(info.connectedClients)}`,
  `运行天数：${orDash(info.uptimeInDays)}`,
  '',
];

/**
 * The flush policy is listed only while the append-only file is on.
 */
const configLines = (config: RedisConfig) => [
  '持久化配置：',
  `  RDB 快照策略：${config.save || '未配置（禁用）'}`,
  ...(config.appendonly === 'yes'
    ? ['  AOF：已开启', `  AOF 刷盘策略：${orDash(config.appendfsync)}`]
    : ['  AOF：未开启']),
  '',
  '内存配置：',
  `  最大内存：${formatMaxmemory(config.maxmemory)}`,
  `  淘汰策略：${orDash(config.maxmemoryPolicy)}`,
];

/**
 * Opens with its own blank line because `configLines` ends without one. An empty `byIp` drops its
 * line instead of showing a dash.
 */
function connectionLines(record: ContainerInspectRecord): string[] {
  const { byName, byIp } = connectionAddresses(CONTAINER_NAME, CONTAINER_PORT, record);
  return [
    '',
    '连接信息：',
    `  镜像：${orDash(record.image)}`,
    `  网络：${orDash(record.network)}`,
    `  容器名连接：${byName}（推荐）`,
    ...(byIp ? [`  容器IP连接：${byIp}`] : []),
  ];
}

/** What the assistant is told about the server: that it has a password, never which. */
export const buildSnapshot = (
  { info, config, password }: RedisStatusReport,
  record: ContainerInspectRecord,
) =>
  [
    '【Redis 当前配置快照】',
    '',
    ...(info ? infoLines(info) : []),
    `密码状态：${password ? '已设置' : '未设置'}`,
    '',
    ...(config ? configLines(config) : []),
    ...connectionLines(record),
  ].join('\n');
