export type ServiceType = 'mysql' | 'postgres';

/** The app store gives its database containers fixed names. */
const SERVICE_CONTAINER_TYPES: Record<string, ServiceType | undefined> = {
  mysql9: 'mysql',
  mysql8: 'mysql',
  mysql5: 'mysql',
  pg18: 'postgres',
};

/** The environment fields of a container that carry a service's password. */
export const SERVICE_CRED_FIELDS: readonly { fieldKey: string; serviceType: ServiceType }[] = [
  { fieldKey: 'MYSQL_ROOT_PASSWORD', serviceType: 'mysql' },
  { fieldKey: 'POSTGRES_PASSWORD', serviceType: 'postgres' },
];

/** Empty for a container whose password the console does not keep. */
export function serviceTypeOfContainer(name: string): ServiceType | '' {
  return (Object.hasOwn(SERVICE_CONTAINER_TYPES, name) && SERVICE_CONTAINER_TYPES[name]) || '';
}
