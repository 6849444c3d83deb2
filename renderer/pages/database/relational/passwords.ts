import type { NodeContainer } from '@/features/containers/types';
import type { Instance } from '@/features/databases/types';
import { generatePassword } from '@/lib/password';
import type { Engine } from './engines';

export const PASSWORD_RULE = /^[\w!@#$%^&*()+=.:,?-]{8,128}$/;

/** Without the characters that are easily taken for one another. */
const PASSWORD_CHARS = 'ABCDEFGHJKMNPQRSTUVWXYZabcdefghjkmnpqrstuvwxyz23456789';
export const generateDatabasePassword = () => generatePassword(16, PASSWORD_CHARS);

export const passwordRules = (whenEmpty: string) => [
  { required: true, message: whenEmpty, trigger: 'blur' },
  { pattern: PASSWORD_RULE, message: '8-128位且不含空白字符', trigger: 'blur' },
];

const placeOf = ({ serviceType }: Engine, { nodeId, container }: NodeContainer) => ({
  nodeId: Number(nodeId),
  serviceType,
  containerName: container,
});

/** The superuser's password as this desktop keeps it; empty when it has none. */
export const readStoredPassword = async (engine: Engine, instance: NodeContainer) =>
  (await api.serviceCredFindByContainer(placeOf(engine, instance)))?.password ?? '';

export const storePassword = (engine: Engine, instance: NodeContainer, password: string) =>
  api.serviceCredUpsert({ ...placeOf(engine, instance), password });

/** By instance: the password last known to log in, then those of the resets since, any of which may have applied. */
const candidates = new Map<string, string[]>();
const keyOf = ({ nodeId, container }: NodeContainer) => `${nodeId}/${container}`;

/** The superuser's possible passwords. Those of an earlier installation do not count: the instance has another by now. */
export function possiblePasswords({ password = '', ...instance }: Instance): string[] {
  const known = candidates.get(keyOf(instance));
  return known?.includes(password) ? known : [password];
}

export const rememberReset = (instance: Instance, password: string) =>
  candidates.set(keyOf(instance), [...possiblePasswords(instance), password]);

/** The instance's password logs in, so those before it are past. */
export function rememberLogin(instance: Instance): void {
  const known = possiblePasswords(instance);
  candidates.set(keyOf(instance), known.slice(known.indexOf(instance.password ?? '')));
}
