import type { FormItemRule } from 'element-plus';

/** The rules of a port field that is called `name` in its messages. */
export const portRules = (name: string): FormItemRule[] => [
  { required: true, message: `请输入${name}`, trigger: 'blur' },
  { type: 'integer', min: 1, max: 65535, message: `${name}必须为 1-65535 的整数`, trigger: 'blur' },
];
