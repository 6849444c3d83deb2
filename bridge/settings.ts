/** Addresses and image names that differ from one installation to the next. Empty: not decided yet. */
export const DEFAULT_SETTINGS = {
  /** Returns the published versions of every component under /versions. */
  versionServiceOrigin: '',
  /** Serves the install and uninstall scripts that nodes run. */
  installScriptOrigin: '',
  /** EdgeOne's zones, cache purges and traffic. */
  edgeoneApi: 'https://teo.tencentcloudapi.com',
  /** The EdgeOne Pages API of the two sites. */
  pagesApiChina: 'https://pages-api.cloud.tencent.com/v1',
  pagesApiGlobal: 'https://pages-api.edgeone.ai/v1',
  /** Where a deployment's files go; the upload client fills in the two names. */
  cosBucketUrl: 'https://{Bucket}.cos.{Region}.myqcloud.com',
  /** The APIs of the DNS providers; Rainyun's also serves its cloud servers. */
  dnspodApi: 'https://dnspod.tencentcloudapi.com',
  aliyunDnsApi: 'https://alidns.aliyuncs.com',
  rainyunApi: 'https://api.v2.rainyun.com',
  /** Rainyun's own web pages of a server. */
  rainyunConsoleUrl: 'https://app.rainyun.com',
  /** Where free certificates come from, and the resolvers that show whether their TXT records are visible. */
  acmeDirectoryUrl: 'https://acme-v02.api.letsencrypt.org/directory',
  dohGoogle: 'https://dns.google',
  dohCloudflare: 'https://cloudflare-dns.com',
  dohAliyun: 'https://dns.alidns.com',
  websiteUrl: '',
  documentationUrl: '',
  termsUrl: '',
  iconLicenceUrl: '',
  downloadPageUrl: '',
  /** The guides to a public address inside an instance, and to installing a system from a disc. */
  virtIpGuideUrl: '',
  virtIsoGuideUrl: '',
  /** The assistant's web search, for credentials that name no host of their own. */
  tencentSearchUrl: 'https://api.wsa.cloud.tencent.com',
  zhipuSearchUrl: 'https://open.bigmodel.cn/api',
  /** The product's own images, with or without a registry; their tags are in the application templates. */
  caddyImageName: 'orvello/caddy',
  monitorImageName: 'orvello/kvn-api',
};

export type Settings = typeof DEFAULT_SETTINGS;
export type SettingName = keyof Settings;
