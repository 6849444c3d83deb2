import { isPort } from '@/lib/portRules';
import { splitTypedAddress, toASCIIAddress } from '@/lib/toASCIIHost';
import { defineForm } from './form';

function hostProblem(host: string): string | false {
  try {
    toASCIIAddress(host);
    return false;
  } catch (refusal) {
    return (refusal as Error).message;
  }
}

/** For all three types of SSH credential. */
export const sshForm = defineForm({
  title: 'SSH 配置',
  defaults: {
    host: '',
    port: 22 as number | undefined,
    username: '',
    authMethod: 'password',
    password: '',
    privateKey: '',
  },
  fields: [
    {
      name: 'host',
      label: '主机地址',
      placeholder: '1.2.3.4 或 ssh.example.com',
      settled: ({ host }) => splitTypedAddress(host),
      required: '请输入主机地址',
      problem: ({ host }) => hostProblem(host),
    },
    {
      name: 'port',
      label: '端口',
      kind: 'number',
      problem: ({ port }) => !isPort(port) && '端口范围 1~65535',
    },
    { name: 'username', label: '用户名', placeholder: 'root', required: '请输入用户名' },
    {
      name: 'authMethod',
      label: '认证方式',
      kind: 'choice',
      options: [
        { label: '密码', value: 'password' },
        { label: '密钥', value: 'key' },
      ],
    },
    {
      name: 'password',
      label: '密码',
      kind: 'secret',
      placeholder: '请输入密码',
      required: '请输入密码',
      shown: ({ authMethod }) => authMethod === 'password',
    },
    {
      name: 'privateKey',
      label: '私钥',
      kind: 'lines',
      placeholder: '-----BEGIN RSA PRIVATE KEY-----',
      required: '请输入私钥内容',
      shown: ({ authMethod }) => authMethod === 'key',
    },
  ],
  stored: (config) => ({ ...config, host: toASCIIAddress(config.host) }),
});
