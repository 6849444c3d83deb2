import { isPort } from '@/lib/portRules';
import { defineForm, type Notice } from './form';

const defaults = {
  protocol: 'http',
  host: '',
  port: undefined as number | undefined,
  entrance: '',
  username: '',
  password: '',
  mfaSecret: '',
};
type Panel = typeof defaults;

const RISKS: Record<string, Notice> = {
  selfSigned: {
    type: 'warning',
    title:
      '自签证书模式：首次连接时记录面板证书的指纹（请确保此时网络环境可信），之后证书改变将拒绝登录。打开面板时按「地址 + 证书指纹」放行，仅作用于内置浏览器。',
  },
  http: {
    type: 'error',
    title:
      'HTTP 明文模式：登录凭证明文传输，同一网络内的窃听者可截获面板账号与密码（不止会话 Cookie）。建议仅在隔离可信的内网环境使用，公网环境请选择 HTTPS。',
  },
};

/** A Chinese input method types full-width letters, digits and signs. */
const halfWidth = (text: string) =>
  text
    .replace(/[！-～]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replaceAll('\u3000', ' ')
    .trim();

const withoutSlashes = (text: string) => text.replace(/^\/+|\/+$/g, '');

/** Scheme, host, port and security entrance. */
const FULL_ADDRESS = /^(https?):\/\/([^/?#:]+)(?::(\d+))?(?:\/([^/?#]+))?$/;

/** Takes apart an address that was pasted as a whole. */
function readAddress({ host, protocol }: Panel): Partial<Panel> {
  const text = halfWidth(host);
  const full = FULL_ADDRESS.exec(withoutSlashes(text));
  if (full) {
    const [, scheme, name, port, entrance] = full;
    return {
      protocol: scheme === 'https' && protocol === 'selfSigned' ? protocol : scheme,
      host: name,
      ...(Number(port) && { port: Number(port) }),
      ...(entrance && { entrance }),
    };
  }
  const [, name, port] = /^([^:]+):(\d+)$/.exec(text) ?? [];
  if (name) return { host: name, port: Number(port) };
  return { host: text.replace(/[/.:,。]+$/, '') };
}

/** Takes the secret out of an address for authenticator apps. */
function readMfaSecret({ mfaSecret }: Panel): Partial<Panel> {
  const text = halfWidth(mfaSecret);
  const [, secret = text] = /secret=([a-z2-7]+)/i.exec(text) ?? [];
  return { mfaSecret: secret.toUpperCase() };
}

const isHost = (text: string) =>
  text.split('.').every((label) => /^[a-z\d](?:[a-z\d-]*[a-z\d])?$/i.test(label));

export const panel1panelForm = defineForm({
  title: '1Panel 面板配置',
  defaults,
  notice: ({ protocol }) => RISKS[protocol],
  fields: [
    {
      name: 'protocol',
      label: '协议',
      kind: 'choice',
      options: [
        { label: 'HTTPS', value: 'https' },
        { label: '自签证书', value: 'selfSigned' },
        { label: 'HTTP', value: 'http' },
      ],
    },
    {
      name: 'host',
      label: '面板地址',
      placeholder: 'IP 或域名，如 192.168.1.1（可直接粘贴完整面板地址自动解析）',
      settled: readAddress,
      required: '请输入面板地址',
      problem: ({ host }) => !isHost(host) && '地址格式错误：仅支持 IP 或域名（不含协议/端口/路径）',
    },
    {
      name: 'port',
      label: '端口',
      kind: 'number',
      placeholder: '面板端口',
      problem: ({ port }) => !isPort(port) && '请输入端口（1~65535）',
    },
    {
      name: 'entrance',
      label: '安全入口（未开启可留空）',
      placeholder: '如 5c1ab07d3e，可带 / 自动去除',
      problem: ({ entrance }) => !/^[\w-]*$/.test(entrance) && '安全入口仅支持字母/数字/下划线/短横线',
    },
    { name: 'username', label: '账号', placeholder: '面板登录用户名', required: '请输入账号' },
    {
      name: 'password',
      label: '密码',
      kind: 'secret',
      placeholder: '面板登录密码',
      problem: ({ password }) => !password.trim() && '请输入密码',
    },
    {
      name: 'mfaSecret',
      label: 'MFA 密钥（未开启 MFA 可留空）',
      placeholder: '如 TZQPLHVC5KGDWM2JRBXF6NSYAI',
      settled: readMfaSecret,
      problem: ({ mfaSecret }) =>
        !/^(?:[A-Z2-7]{16,})?$/.test(mfaSecret) &&
        'MFA 密钥格式错误（应为 base32，如 TZQPLHVC5KGDWM2JRBXF6NSYAI）',
    },
  ],
  /** The password stays as typed: blanks may belong to it. */
  tidied: (config) => ({
    ...config,
    ...readMfaSecret(config),
    username: config.username.trim(),
    entrance: withoutSlashes(config.entrance.trim()),
    ...readAddress(config),
  }),
  stored: ({ protocol, ...panel }) => ({
    https: protocol !== 'http',
    selfSigned: protocol === 'selfSigned',
    ...panel,
  }),
  test: (config) => api.panelTest({ type: 'panel-1panel-v2', config }),
});
