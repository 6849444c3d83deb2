import {
  entriesOf,
  hasBothPorts,
  listenerConflict,
  type PortEntry,
  type PortRow,
} from '@/features/virt/ports';
import type { PortsChange } from './api';
import type { PortDevice } from './types';

const PORT_NAME_RE = /^[A-Za-z][\w-]{0,30}$/;
const RESERVED_NAMES = ['root', 'eth0'];

export interface EditorRow extends PortRow {
  /** Loaded from a device, whose name cannot change. */
  existing?: boolean;
}

/** The editor manages no others. */
export const isRegular = ({ listen_port }: PortDevice) => (listen_port ?? 0) > 0;

export const listenText = ({ listen_addr, listen_port, raw_listen }: PortDevice) =>
  listen_port ? `${listen_addr || '0.0.0.0'}:${listen_port}` : raw_listen || '-';

export const connectText = ({ connect_addr, connect_port, raw_connect }: PortDevice) =>
  connect_port ? `${connect_addr || '127.0.0.1'}:${connect_port}` : raw_connect || '-';

export const rowsOf = (devices: PortDevice[]): EditorRow[] =>
  devices.map(({ name, protocol, listen_port, connect_port }) => ({
    name,
    protocol: protocol || 'tcp',
    listenPort: listen_port || null,
    connectPort: connect_port || null,
    existing: true,
  }));

/** Writes a name into each new row that has none; the operator sees it from then on. */
function expandPortRows(rows: EditorRow[]): PortEntry[] {
  for (const row of rows) if (!row.existing && !row.name.trim()) row.name = `p${row.listenPort}`;
  return rows.flatMap(entriesOf);
}

function entryProblem(entry: PortEntry, earlier: PortEntry[]): string | undefined {
  const { name = '' } = entry;
  if (!PORT_NAME_RE.test(name)) return `设备名 ${name} 无效（字母开头，仅字母/数字/下划线/连字符，≤31 字符）`;
  if (RESERVED_NAMES.includes(name)) return `设备名 ${name} 为保留名`;
  if (earlier.some((other) => other.name === name)) return `设备名 ${name} 重复`;
  return listenerConflict(entry, earlier);
}

/** Returns the first problem. */
export function validateRows(rows: EditorRow[]): string | undefined {
  if (!rows.every(hasBothPorts)) return '监听 / 转发端口均需填写（1-65535）';
  return expandPortRows(rows)
    .map((entry, index, entries) => entryProblem(entry, entries.slice(0, index)))
    .find(Boolean);
}

const isSame = (device: PortDevice, entry: PortEntry) =>
  device.name === entry.name &&
  (device.protocol || 'tcp') === entry.protocol &&
  device.listen_port === entry.listen_port &&
  device.connect_port === entry.connect_port;

/** The baseline is what the edit began with, so that a device that was made elsewhere meanwhile stays. */
export function portsChange(rows: EditorRow[], baseline: PortDevice[]): PortsChange {
  const entries = expandPortRows(rows);
  return {
    ports: entries.filter((entry) => !baseline.some((device) => isSame(device, entry))),
    remove: baseline.map(({ name }) => name).filter((name) => !entries.some((entry) => entry.name === name)),
  };
}
