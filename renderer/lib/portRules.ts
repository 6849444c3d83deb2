import type { FormItemRule } from 'element-plus';

export const isPort = (value: unknown) =>
  Number.isInteger(value) && Number(value) >= 1 && Number(value) <= 65535;

/** The rules of a port field that holds a number. Its messages call it `name`, or `label` when it is empty. */
export const portRules = (name: string, label = name): FormItemRule[] => [
  { required: true, message: `请输入${label}`, trigger: 'blur' },
  { type: 'integer', min: 1, max: 65535, message: `${name}必须为 1-65535 的整数`, trigger: 'blur' },
];
