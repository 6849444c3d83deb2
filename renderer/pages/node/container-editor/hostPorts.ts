import type { ContainerRecord } from '@/features/containers/types';
import type { PortRow } from './form';

/** Well above the ports of services, and below those that the engine hands out itself. */
const LOWEST = 20_000;
const HIGHEST = 32_767;

const publishedPorts = ({ ports }: ContainerRecord) =>
  (ports ?? []).map((text) => Number(/:(\d+)->/.exec(text)?.[1]));

/**
 * Names a host port wherever the node would choose another one at each start. Those of stopped containers are not
 * known, so it is any of the free ones, not the first.
 */
export function fixHostPorts(rows: PortRow[], containers: ContainerRecord[]): PortRow[] {
  const taken = new Set(containers.flatMap(publishedPorts));

  function freePort(): string {
    let port: number;
    do port = LOWEST + Math.floor(Math.random() * (HIGHEST - LOWEST + 1));
    while (taken.has(port));
    taken.add(port);
    return String(port);
  }
  return rows.map((row) => (['', '0'].includes(row.hostPort) ? { ...row, hostPort: freePort() } : row));
}
