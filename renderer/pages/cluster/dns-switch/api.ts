/*
 * Sends the requests of the DNS switch to the L2 master and declares the shapes of what comes
 * back. Reads turn a null reply into an empty object or list, so callers need no check of their
 * own. Configuration, fallback address and record lines have separate paths, and where an older L2
 * master may lack one, the request carries a message that says so.
 */
import { isSuccess, l2, replyBehind } from '@/lib/agent';
import { path } from '@/lib/path';
import { LEGACY_AGENT_DNSSWITCH_LINE_MESSAGE } from '@/lib/useAgentCompat';

export interface DnsSwitchConfig {
  enabled: boolean;
  /** The L2 master holds its copy of the desktop's credential under the same id. */
  credential_id: number;
  domain_id: number;
  host: string;
}

export interface DnsSwitchConfigState {
  config?: DnsSwitchConfig | null;
  /** Configured, enabled, and the credential is usable. */
  ready?: boolean;
}

export interface DnsSwitchFallbackState {
  /** Empty while there is none. */
  fallback_ip?: string;
  /**
   * `modeOf` knows "flat" and "fallback"; other values show no tag.
   */
  mode?: string;
}

export type Line = 'default' | 'overseas';

/**
 * The part of a record that the operator types in. Adding a record and changing its target both
 * send it whole.
 */
export interface RecordTarget {
  ip_type: 'ipv4' | 'ipv6';
  ip_address: string;
  check_port: number;
}

export interface DnsSwitchRecord extends RecordTarget {
  id: number | string;
  line?: Line;
  enabled: boolean;
  status?: string;
  last_message?: string;
  updated_at?: string;
}

export interface DnsSwitchEvent {
  id: number | string;
  time: string;
  message?: string;
}

/**
 * A null reply becomes {}, which `statusOf` shows as not configured.
 */
export const readConfig = async () =>
  (await l2().get<DnsSwitchConfigState | null>('/dnsswitch/config', '获取配置失败')) ?? {};

export const saveConfig = (config: DnsSwitchConfig) => l2().put('/dnsswitch/config', config, '保存失败');

export async function clearConfig(): Promise<void> {
  try {
    await l2().delete('/dnsswitch/config', '清空失败');
  } catch (failure) {
    // 404 means that the path is unknown, 405 that the path exists but does not take DELETE; both
    // are reported as an L2 master that is too old. Other failures, also those without any reply,
    // are passed on unchanged.
    const status = replyBehind(failure)?.status;
    if (status !== 404 && status !== 405) throw failure;
    throw new Error('L2 版本过低（无清空接口），请升级 L2', { cause: failure });
  }
}

/** Only an L2 master that knows lines and the fallback address has this path. */
export const readFallback = async () =>
  (await l2().get<DnsSwitchFallbackState | null>('/dnsswitch/fallback')) ?? {};

/**
 * Both messages say that the configuration is already saved, so call this only after `saveConfig`
 * has succeeded. An empty address turns the fallback off.
 */
export const saveFallback = (address: string) =>
  l2().put(
    '/dnsswitch/fallback',
    { fallback_ip: address },
    { failed: '保底 IP 保存失败（调度配置已保存）', legacy: 'L2 版本过低，不支持保底 IP（调度配置已保存）' },
  );

async function readList<Row>(place: string, failed: string): Promise<Row[]> {
  return (await l2().get<Row[] | null>(place, { refused: '查询失败', failed })) ?? [];
}

export const listRecords = () => readList<DnsSwitchRecord>('/dnsswitch/records', '获取记录失败');

/** The newest first. */
export const listEvents = async () =>
  (await readList<DnsSwitchEvent>('/dnsswitch/events?limit=100', '获取事件失败')).toReversed();

export const addRecord = (target: RecordTarget) =>
  l2(isSuccess).post('/dnsswitch/records', target, '操作失败');

/**
 * Replaces type, address and port together; `enabled` and the line have requests of their own.
 */
export const changeTarget = ({ id }: DnsSwitchRecord, target: RecordTarget) =>
  l2(isSuccess).put(path`/dnsswitch/records/${id}`, target, '操作失败');

/**
 * Uses the same path as `changeTarget`, but the body holds nothing except `enabled`.
 */
export const setRecordEnabled = ({ id }: DnsSwitchRecord, enabled: boolean) =>
  l2().put(path`/dnsswitch/records/${id}`, { enabled }, '切换失败');

/** Returns the line that the record has now. */
export async function setRecordLine({ id }: DnsSwitchRecord, line: Line): Promise<Line> {
  const changed = await l2().put<{ line?: Line } | null>(
    path`/dnsswitch/records/${id}/line`,
    { line },
    { failed: '设置失败', legacy: LEGACY_AGENT_DNSSWITCH_LINE_MESSAGE },
  );
  // A reply that is null or names no line counts as agreement with the line that was requested.
  return changed?.line || line;
}

export const deleteRecord = ({ id }: DnsSwitchRecord) =>
  l2().delete(path`/dnsswitch/records/${id}`, '删除失败');
