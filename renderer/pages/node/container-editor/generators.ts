import { generatePassword } from '@/lib/password';

const CONTAINER_NAME_CHARS = 'abcdefghijklmnopqrstuvwxyz0123456789';
/** Without the characters that are easily taken for one another. */
const PASSWORD_CHARS = 'ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnpqrstuvwxyz23456789!@#$%^&*-_=+';

export const generateContainerName = (prefix = 'app') =>
  `${prefix}-${generatePassword(8, CONTAINER_NAME_CHARS)}`;

export const generateFieldPassword = () => generatePassword(20, PASSWORD_CHARS);
