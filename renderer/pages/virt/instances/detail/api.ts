/*
 * Carries the requests about a single instance: its detail, password, limits, ports, addresses,
 * export and discs. Most go through two helpers: read does a GET and yields the data alone, while
 * change sends a modification and yields the whole reply. Both take the node from the instance and
 * build the URL with pathOf. Two functions bypass the helpers: exportInstance posts for a task
 * reference, and deleteExport addresses a file on the node, not an instance.
 */
import { failingAs, LONG_TIMEOUT, TIMEOUT, type TaskRef } from '@/features/virt/api';
import type { PortEntry } from '@/features/virt/ports';
import type { InstanceRef } from '@/features/virt/types';
import { agent, type AgentReply, type RequestOptions } from '@/lib/agent';
import { path } from '@/lib/path';
import { EXPORT_FOLDER } from '../api';
import type { VirtInstanceDetail } from './types';

const BINDING_TIMEOUT = 20_000;

/**
 * Only the name passes through the path tag; below is appended as it is. A caller that puts a
 * value into below must therefore tag it itself, as unbindAddress and detachDisc do.
 */
const pathOf = ({ name }: InstanceRef, below: string) => path`/virt/instances/${name}` + below;

/**
 * Without options a read sets just the timeout and brings no failure text of its own, unlike
 * readDetail.
 */
const read = <Data>(instance: InstanceRef, below: string, options: RequestOptions = { timeout: TIMEOUT }) =>
  agent(instance.nodeId).get<Data | undefined>(pathOf(instance, below), options);

/** Returns the whole reply, whose message is the toast. */
const change = <Data>(
  instance: InstanceRef,
  method: string,
  below: string,
  body: unknown,
  options: RequestOptions,
) => agent(instance.nodeId).reply<AgentReply<Data>>(method, pathOf(instance, below), { ...options, body });

/**
 * Turns a null into undefined, so that callers have one kind of absence to test for, the one that
 * TabProps uses for a missing detail.
 */
export const readDetail = async (instance: InstanceRef) =>
  (await read<VirtInstanceDetail>(instance, '', failingAs('获取实例详情失败'))) ?? undefined;

export const probeDisplay = (instance: InstanceRef) =>
  read<{ running?: boolean; socket_ok?: boolean }>(instance, '/vnc');

export const resetPassword = (instance: InstanceRef, password: string) =>
  change<{ config_synced?: boolean }>(
    instance,
    'POST',
    '/reset-password',
    { password },
    failingAs('重置失败', LONG_TIMEOUT),
  );

/** An empty limit removes it. */
export interface ConfigChange {
  /**
   * A field that is absent leaves its setting alone, so clearing needs a value of its own: {
   * limits_cpu: '' } removes the limit, while {} changes nothing.
   */
  limits_cpu?: string;
  limits_memory?: string;
  auto_start?: boolean;
  /**
   * In gigabytes. problemOf in limits.ts refuses a value that is not above the current size, so 30
   * on a 30GiB disk does not pass.
   */
  disk_size_gb?: number;
}

/** The reply's `apply` is "restart" for a change that waits for one. */
export const saveConfig = (instance: InstanceRef, config: ConfigChange) =>
  change<{ apply?: string }>(instance, 'PUT', '/config', config, failingAs('保存失败'));

export interface PortsChange {
  /** To create or replace. */
  ports: PortEntry[];
  /**
   * Names of devices. One that is replaced under the same name stands in ports alone, since
   * portsChange lists here just the names that no entry has any more.
   */
  remove: string[];
}

export const savePorts = (instance: InstanceRef, ports: PortsChange) =>
  change(instance, 'PUT', '/ports', ports, failingAs('保存失败'));

export const bindAddress = (instance: InstanceRef, ip: string) =>
  change<{ guest_configured?: boolean }>(
    instance,
    'POST',
    '/ip-bindings',
    { ipv4_address: ip },
    failingAs('绑定失败', BINDING_TIMEOUT),
  );

export const unbindAddress = (instance: InstanceRef, ip: string) =>
  change(instance, 'DELETE', path`/ip-bindings/${ip}`, undefined, failingAs('解绑失败', BINDING_TIMEOUT));

/**
 * Yields a reference to the task, not the archive itself.
 */
export const exportInstance = (instance: InstanceRef) =>
  agent(instance.nodeId).post<TaskRef>(pathOf(instance, '/export'), {}, failingAs('提交失败', LONG_TIMEOUT));

export const deleteExport = (nodeId: string, name: string) =>
  agent(nodeId).post('/file/delete', { path: EXPORT_FOLDER, name, type: 'file' }, failingAs('删除失败'));

export interface Disc {
  /** The slot. */
  device: string;
  file: string;
}

/**
 * Anything but an array under mounted, a missing reply included, reads as no discs.
 */
export async function listDiscs(instance: InstanceRef): Promise<Disc[]> {
  const data = await read<{ mounted?: Disc[] }>(instance, '/iso');
  return Array.isArray(data?.mounted) ? data.mounted : [];
}

export const attachDisc = (instance: InstanceRef, file: string) =>
  change(instance, 'POST', '/iso', { file }, failingAs('挂载失败', LONG_TIMEOUT));

export const detachDisc = (instance: InstanceRef, { device }: Disc) =>
  change(instance, 'DELETE', path`/iso/${device}`, {}, failingAs('卸载失败', LONG_TIMEOUT));

export interface DriverDisc {
  file?: string;
  /** The instance runs, so that a change waits for its next start. */
  running?: boolean;
}

export const readDriverDisc = (instance: InstanceRef) => read<DriverDisc>(instance, '/driver-iso');

export const setDriverDisc = (instance: InstanceRef, file: string) =>
  change(instance, 'POST', '/driver-iso', { file }, failingAs('设置失败', LONG_TIMEOUT));

export const clearDriverDisc = (instance: InstanceRef) =>
  change(instance, 'DELETE', '/driver-iso', {}, failingAs('卸下失败', LONG_TIMEOUT));
