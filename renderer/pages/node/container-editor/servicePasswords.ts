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

const placeOf = (nodeId: string, serviceType: ServiceType, containerName: string) => ({
  nodeId: Number(nodeId),
  serviceType,
  containerName,
});

/**
 * The fields as they are to be sent. Data of an earlier installation may still be there, with the password that is
 * stored for this container, so that one goes before a password that the editor made up.
 */
export const withStoredPasswords = (nodeId: string, containerName: string, fields: AppFieldRow[]) =>
  Promise.all(
    fields.map(async (field) => {
      const service = SERVICE_CRED_FIELDS.find(({ fieldKey }) => fieldKey === field.key);
      if (!service || field.value !== field.generated) return field;
      const place = placeOf(nodeId, service.serviceType, containerName);
      const stored = await api.serviceCredFindByContainer(place).catch(() => null);
      return stored ? { ...field, value: stored.password } : field;
    }),
  );

/** A stored password stays: a database reads its variable only when it creates its data. */
export async function storeServicePasswords(
  nodeId: string,
  containerName: string,
  passwords: ServicePassword[],
): Promise<void> {
  for (const { serviceType, password } of passwords) {
    const place = placeOf(nodeId, serviceType, containerName);
    try {
      const stored = await api.serviceCredFindByContainer(place);
      if (!stored?.id) await api.serviceCredUpsert({ ...place, password });
    } catch {
      // The node has accepted the container all the same, and the main process logs the failure.
    }
  }
}
