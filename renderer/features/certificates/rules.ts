import type { FormRules } from 'element-plus';
import { CERTIFICATE_NAME_LENGTH } from '@bridge/certificate';

/** For a form with the fields `name`, `pem` and `key`, or some of them. */
export const CERTIFICATE_RULES: FormRules = {
  name: [
    { required: true, message: '请输入证书名称', trigger: 'blur' },
    { max: CERTIFICATE_NAME_LENGTH, message: '名称长度不能超过 64 个字符', trigger: 'blur' },
  ],
  pem: { required: true, message: '请输入证书内容', trigger: 'blur' },
  key: { required: true, message: '请输入私钥内容', trigger: 'blur' },
};
