import { formatMemory } from '@/features/containers/formatMemory';
import type { ContainerInspectRecord } from '@/features/containers/types';

const COMMAND_LENGTH = 28;
const UNLIMITED = '不限';

export function shortCommand(command: string): string {
  const characters = [...command];
  return characters.length > COMMAND_LENGTH ? `${characters.slice(0, COMMAND_LENGTH).join('')}…` : command;
}

export const formatCpu = (nanoCpus?: number) => (nanoCpus ? `${(nanoCpus / 1e9).toFixed(1)} 核` : UNLIMITED);

export const formatMemoryLimit = (bytes?: number) => (bytes ? formatMemory(bytes) : UNLIMITED);

export function formatRestartPolicy(policy: ContainerInspectRecord['restartPolicy']): string {
  if (policy?.name !== 'on-failure') return policy?.name || '-';
  return `on-failure（最多 ${policy.maximumRetryCount ?? 0} 次）`;
}

export const formatCommand = (command: ContainerInspectRecord['cmd']) =>
  (Array.isArray(command) ? command.join(' ') : command) || '-';

/** One row for each binding. */
export const portRowsOf = (ports: ContainerInspectRecord['ports']) =>
  Object.entries(ports ?? {}).flatMap(([containerPort, bindings]) =>
    (bindings ?? []).map(({ hostIp, hostPort }) => ({
      containerPort,
      hostIp: hostIp || '0.0.0.0',
      hostPort: hostPort ?? '',
    })),
  );
