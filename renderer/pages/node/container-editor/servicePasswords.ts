import { SERVICE_CRED_FIELDS, type ServiceType } from '@/features/containers/serviceContainers';
import { isFilled, type AppFieldRow } from './form';
import { valueToSend } from './request';

interface ServicePassword {
  serviceType: ServiceType;
  password: string;
}

/** The database passwords among a template's fields, as the request carries them. */
export const servicePasswordsOf = (fields: AppFieldRow[]): ServicePassword[] =>
  SERVICE_CRED_FIELDS.flatMap(({ fieldKey, serviceType }) => {
    const field = fields.find(({ key, value }) => key === fieldKey && isFilled(value));
    return field ? [{ serviceType, password: valueToSend(field) }] : [];
  });

/** A stored password stays: a database reads its variable only when it creates its data. */
export async function storeServicePasswords(
  nodeId: string,
  containerName: string,
  passwords: ServicePassword[],
): Promise<void> {
  for (const { serviceType, password } of passwords) {
    const place = { nodeId: Number(nodeId), serviceType, containerName };
    try {
      const stored = await api.serviceCredFindByContainer(place);
      if (!stored?.id) await api.serviceCredUpsert({ ...place, password });
    } catch {
      // The node has accepted the container all the same, and the main process logs the failure.
    }
  }
}
