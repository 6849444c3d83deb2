/** A forward from a port of the host to one of an instance, as the operator edits it. */
export interface PortRow {
  name: string;
  /** "tcp", "udp" or "both". */
  protocol: string;
  listenPort: number | null;
  connectPort: number | null;
}

/** A forward as the agent takes it: one proxy device. */
export interface PortEntry {
  name?: string;
  protocol: string;
  listen_port: number;
  connect_port: number;
}

export const newPortRow = (): PortRow => ({ name: '', protocol: 'tcp', listenPort: null, connectPort: null });

export const hasBothPorts = ({ listenPort, connectPort }: PortRow) => Boolean(listenPort && connectPort);

/** A row of both protocols is two devices, and the name of the second ends in "u". */
export function entriesOf(row: PortRow): PortEntry[] {
  const name = row.name.trim();
  const protocols = row.protocol === 'both' ? ['tcp', 'udp'] : [row.protocol];
  return protocols.map((protocol, index) => ({
    ...(name && { name: index ? `${name}u` : name }),
    protocol,
    listen_port: row.listenPort ?? 0,
    connect_port: row.connectPort ?? 0,
  }));
}

/** The error message when an earlier entry listens in the same place. */
export function listenerConflict({ listen_port, protocol }: PortEntry, earlier: PortEntry[]) {
  const isTaken = earlier.some((other) => other.listen_port === listen_port && other.protocol === protocol);
  return isTaken ? `监听端口 ${listen_port}/${protocol} 重复` : undefined;
}
