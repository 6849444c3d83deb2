import { inspectContainer } from '@/features/containers/api';
import { joinCommand, splitCommand } from '@/features/containers/commandLine';
import { joinKeyValues, splitKeyValue, type KeyValue } from '@/features/containers/keyValue';
import { restartPolicyToSend } from '@/features/containers/restartPolicy';
import type { ContainerInspectRecord, ContainerUpdateRequest } from '@/features/containers/types';
import type { Environment } from '../types';

/** What the drawer lets the operator change of an executable's container. */
export interface BinarySettings {
  command: string;
  variables: KeyValue[];
  restartPolicy: string;
}

export const inspect = ({ nodeId, containerName }: Environment, failed: string) =>
  inspectContainer(nodeId, containerName, { failed, timeout: 10_000 });

export const settingsOf = (record: ContainerInspectRecord = {}): BinarySettings => ({
  command: joinCommand(record.cmd),
  variables: (record.env ?? []).map(splitKeyValue),
  restartPolicy: record.restartPolicy?.name || 'always',
});

/** The container as it was inspected, with these settings in place of its own. */
export const updateRequest = (
  record: ContainerInspectRecord,
  settings: BinarySettings,
): ContainerUpdateRequest => ({
  name: record.name,
  image: record.image,
  env: joinKeyValues(settings.variables),
  cmd: splitCommand(settings.command),
  runAsRoot: record.runAsRoot,
  ports: record.ports,
  volumes: record.volumes,
  network: record.network,
  networkMode: record.networkMode,
  restartPolicy: restartPolicyToSend({
    name: settings.restartPolicy,
    maximumRetryCount: record.restartPolicy?.maximumRetryCount ?? 0,
  }),
  nanoCpus: record.nanoCpus ?? 0,
  memory: record.memory ?? 0,
  labels: record.labels,
  rootMount: record.rootMount ?? false,
  update: true,
});
