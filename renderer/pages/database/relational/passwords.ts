import type { NodeContainer } from '@/features/containers/types';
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
