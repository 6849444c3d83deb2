import { defineForm } from './form';

/** Some storage refuses to work without a region. */
const REGION = 'us-east-1';

const s3Defaults = {
  endpoint: '',
  region: REGION,
  accessKeyId: '',
  secretAccessKey: '',
  bucket: '',
  forcePathStyle: false as boolean,
};

/** Many vendors show an address that names the bucket, before the host or behind it. The client would name it again. */
function withoutBucket({ endpoint, bucket, forcePathStyle }: typeof s3Defaults) {
  const [, scheme, host = '', path = ''] = /^(\w+:\/\/)([^/]+)(.*)$/.exec(endpoint) ?? [];
  const rest = host.startsWith(`${bucket}.`) ? host.slice(bucket.length + 1) : host;
  // Half an IP address or a mere ending is no host.
  const service = /\.[a-z]/i.test(rest) ? rest : host;
  const address = `${scheme}${service}${path.replace(/\/$/, '') === `/${bucket}` ? '' : path}`;
  if (!scheme || forcePathStyle || address === endpoint) return undefined;
  return { change: { endpoint: address }, notice: `Endpoint 不需要包含存储桶，已改为 ${address}` };
}

export const s3Form = defineForm({
  title: 'S3 配置',
  defaults: s3Defaults,
  fields: [
    {
      name: 'endpoint',
      label: 'Endpoint（服务地址）',
      placeholder: 'https://s3.amazonaws.com',
      required: '请输入 Endpoint',
    },
    {
      name: 'accessKeyId',
      label: 'Access Key ID（访问密钥 ID）',
      placeholder: 'AKIA…',
      required: '请输入 Access Key ID',
    },
    {
      name: 'secretAccessKey',
      label: 'Secret Access Key（访问密钥）',
      kind: 'secret',
      placeholder: '请输入 Secret Key',
      required: '请输入 Secret Access Key',
    },
    {
      name: 'bucket',
      label: 'Bucket（存储桶名称）',
      placeholder: 'my-bucket',
      required: '请输入 Bucket 名称',
    },
    {
      name: 'region',
      label: 'Region（地域）',
      placeholder: REGION,
      fallback: REGION,
      hint: { text: '兼容 AWS S3 的服务保持默认即可' },
      advanced: true,
    },
    {
      name: 'forcePathStyle',
      label: '强制路径风格',
      kind: 'switch',
      hint: { text: 'MinIO 通常需要开启' },
      advanced: true,
    },
  ],
  correction: withoutBucket,
});

export const webdavForm = defineForm({
  title: 'WebDAV 配置',
  defaults: { url: '', username: '', password: '' },
  fields: [
    {
      name: 'url',
      label: '服务地址',
      placeholder: 'https://dav.example.com:5006/dav',
      required: '请输入服务地址',
      problem: ({ url }) => !/^https?:\/\//i.test(url) && '服务地址必须以 http:// 或 https:// 开头',
    },
    { name: 'username', label: '用户名', placeholder: 'admin', required: '请输入用户名' },
    {
      name: 'password',
      label: '密码',
      kind: 'secret',
      placeholder: '请输入密码（应用密码也可以）',
      required: '请输入密码',
    },
  ],
  footnote: '兼容 Nextcloud / Alist / 群晖 / 坚果云等 WebDAV 服务；地址可带路径作为根目录，建议使用 HTTPS',
});
