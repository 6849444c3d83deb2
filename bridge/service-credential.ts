import { request } from './declare';

export type ServiceType = 'redis' | 'mysql' | 'postgres' | 'acme_account';

/** The password of a service container on a node. */
export interface ServiceCredentialRecord {
  id: number;
  nodeId: number;
  serviceType: ServiceType;
  containerName: string;
  password: string;
  /** ISO-8601, UTC. */
  createdAt: string;
  updatedAt: string;
}

type Place = Pick<ServiceCredentialRecord, 'nodeId' | 'serviceType' | 'containerName'>;

export const serviceCred = {
  /** Writes the one record of that node, service and container. */
  serviceCredUpsert:
    request<(record: Place & { password: string }) => ServiceCredentialRecord>('serviceCred:upsert'),
  serviceCredFindByContainer: request<(place: Place) => ServiceCredentialRecord | null>(
    'serviceCred:findByContainer',
  ),
  serviceCredList:
    request<
      (filter?: Partial<Pick<Place, 'nodeId' | 'serviceType'>>) => Omit<ServiceCredentialRecord, 'password'>[]
    >('serviceCred:list'),
  serviceCredDelete: request<(id: number) => { success: true }>('serviceCred:delete'),
};
