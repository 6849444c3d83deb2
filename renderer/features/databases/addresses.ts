import type { ContainerInspectRecord } from '@/features/containers/types';

type Inspected = Pick<ContainerInspectRecord, 'containerIp' | 'ports'> | null | undefined;

function hostAddress(record: Inspected, port: string): string {
  for (const [key, bindings] of Object.entries(record?.ports ?? {})) {
    const { hostIp, hostPort } = bindings?.[0] ?? {};
    if (key.split('/')[0] === port && hostPort) return `${hostIp || '127.0.0.1'}:${hostPort}`;
  }
  return '';
}

/** The three ways to reach a server in a container. One that the container lacks is empty. */
export const connectionAddresses = (container: string, port: string, record: Inspected) => ({
  byName: `${container}:${port}`,
  byIp: record?.containerIp ? `${record.containerIp}:${port}` : '',
  onHost: hostAddress(record, port),
});
export type AddressKind = keyof ReturnType<typeof connectionAddresses>;
