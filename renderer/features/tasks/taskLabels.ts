/*
 * Turns the type and status codes of tasks into what the operator reads, and tells which types are
 * downloads.
 */
import type { TagTable } from '@/lib/tags';

/**
 * The `undefined` in the value type makes the compiler demand a fallback for types that are not
 * listed.
 */
const TYPE_LABELS: Record<string, string | undefined> = {
  'image-pull': '镜像拉取',
  'file-compress': '文件压缩',
  'file-extract': '文件解压',
  'file-copy': '文件复制',
  'file-move': '文件移动',
  's3-download': 'S3 下载',
  's3-delete': 'S3 删除',
  'webdav-upload': 'WebDAV 上传',
  'webdav-download': 'WebDAV 下载',
  'webdav-delete': 'WebDAV 删除',
  download: '文件下载',
  'download-external': '外部下载',
  'sftp-download': 'SFTP 下载',
  'caddy-apply': '配置生效',
  'safe-enable': '启用数据加密',
  'safe-disable': '关闭数据加密',
  'container-create': '容器创建',
  'container-update': '容器更新',
  'php-apply-php': 'PHP 性能配置生效',
  'php-apply-site': '站点配置生效',
  'php-apply-extensions': '扩展设置生效',
  'php-ext-install': 'PHP 扩展安装',
  'firewall-install': '防火墙安装',
  'l2-batch-deploy': '批量下发 L2 配置',
  update: '在线更新',
  'pages-deploy': 'Pages 部署',
};

/** These end with a file in the downloads folder. */
const DOWNLOADS = ['download', 'download-external', 's3-download', 'sftp-download', 'webdav-download'];

/**
 * The last three are the states that `isFinished` in `tasks.ts` accepts.
 */
export const STATUS_TAGS: TagTable = {
  pending: { label: '等待中', tag: 'info' },
  running: { label: '进行中', tag: 'success' },
  completed: { label: '已完成', tag: 'success' },
  failed: { label: '失败', tag: 'danger' },
  cancelled: { label: '已取消', tag: 'warning' },
};

/**
 * An unlisted type is shown by its own code, so 'new-type' stays 'new-type'; only an empty one
 * becomes '未知任务'.
 */
export const typeLabel = (type: string) => TYPE_LABELS[type] ?? (type || '未知任务');
export const isDownload = (type: string) => DOWNLOADS.includes(type);
