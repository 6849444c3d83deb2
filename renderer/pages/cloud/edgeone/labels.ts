import type { TagTable } from '@/lib/tags';

/** For values that are kinds, not states: they differ only in their labels. */
const kinds = (labels: Record<string, string>): TagTable =>
  Object.fromEntries(Object.entries(labels).map(([value, label]) => [value, { label, tag: 'primary' }]));

export const ZONE_STATUSES: TagTable = {
  active: { label: '已启用', tag: 'success' },
  inactive: { label: '未生效', tag: 'info' },
  paused: { label: '已停用', tag: 'danger' },
};

export const ACCESS_TYPES = kinds({ full: 'NS', partial: 'CNAME', dnsPodAccess: 'DNSPod' });

export const AREAS = kinds({ global: '全球', mainland: '中国大陆', overseas: '境外' });

export const PLAN_STATUSES: TagTable = {
  normal: { label: '正常', tag: 'success' },
  expired: { label: '已过期', tag: 'info' },
  overdue: { label: '欠费', tag: 'info' },
  isolated: { label: '已隔离', tag: 'info' },
  destroyed: { label: '已销毁', tag: 'info' },
};

export const DOMAIN_STATUSES: TagTable = {
  online: { label: '已生效', tag: 'success' },
  process: { label: '部署中', tag: 'warning' },
  offline: { label: '已停用', tag: 'info' },
  forbidden: { label: '已封禁', tag: 'danger' },
  init: { label: '待激活', tag: 'info' },
};

export const ORIGIN_TYPES = kinds({
  IP_DOMAIN: 'IP/域名',
  COS: 'COS',
  AWS_S3: 'AWS S3',
  FTP: 'FTP',
  'CDN-Origin': 'CDN',
  SVN: '对象存储',
});

export const ORIGIN_PROTOCOLS = kinds({ FOLLOW: '跟随', HTTP: 'HTTP', HTTPS: 'HTTPS' });

export const PURGE_KINDS = kinds({
  purge_url: 'URL',
  purge_prefix: '目录',
  purge_host: 'Hostname',
  purge_all: '全部',
  purge_cache_tag: 'CacheTag',
});

export const PURGE_STATUSES: TagTable = {
  success: { label: '成功', tag: 'success' },
  processing: { label: '处理中', tag: 'warning' },
  failed: { label: '失败', tag: 'danger' },
  timeout: { label: '超时', tag: 'danger' },
  canceled: { label: '已取消', tag: 'info' },
};
