import type { TagInfo, TagKind } from '@/lib/tags';

export interface CredentialTypeInfo extends TagInfo {
  /** What the type is called where one is created, and where it is changed, if that differs. */
  optionLabel?: string;
  editLabel?: string;
  editTag?: TagKind;
}

/** Every type of credential, in the order in which they are offered. */
export const CREDENTIAL_TYPES = {
  ssh: { label: '通用SSH', tag: 'primary' },
  'ssh-terminal': { label: '仅SSH终端', tag: 'success' },
  'ssh-sftp': { label: '仅SFTP', tag: 'info' },
  'tencent-key': { label: '腾讯云密钥', tag: 'warning' },
  'aliyun-key': { label: '阿里云密钥', tag: 'warning' },
  'rainyun-key': { label: '雨云密钥', tag: 'info' },
  s3: { label: 'S3对象存储', tag: 'danger' },
  webdav: { label: 'WebDAV', tag: 'danger' },
  'edgeone-pages-token': {
    label: 'EdgeOne Maker密钥',
    tag: 'success',
    optionLabel: 'EdgeOne Pages密钥',
    editLabel: 'EdgeOne Pages密钥',
  },
  'ai-openai': { label: 'AI 大模型', tag: 'primary', optionLabel: 'AI 大模型 (OpenAI协议)' },
  'ai-web-search': { label: '联网搜索', tag: 'primary' },
  'panel-1panel-v2': { label: '1Panel 面板 (v2)', tag: 'success', editTag: 'primary' },
} satisfies Record<string, CredentialTypeInfo>;

export type CredentialType = keyof typeof CREDENTIAL_TYPES;

const isKnown = (type: string): type is CredentialType => Object.hasOwn(CREDENTIAL_TYPES, type);

/** Opens the page of credentials with its form for a new one. */
export const addCredentialPath = (type: CredentialType) => `/cloud/credential?add=${type}`;

/** How to show a type; one that this version does not know goes by its own name. */
export const credentialType = (type: string): CredentialTypeInfo =>
  isKnown(type) ? CREDENTIAL_TYPES[type] : { label: type, tag: 'primary' };
