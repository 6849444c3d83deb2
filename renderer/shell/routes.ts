/*
 * Defines which page each address of the window shows. A compact table of path, name, title and
 * loader is spread into route records, with a redirect for the root before it and, after it, the
 * windows that have a frame of their own and a catch-all for unknown paths. A page's title travels
 * in the route's meta, where tabs find it, and the meta's layout picks the frame. Menu, launcher
 * and manual refer to these paths as text, so renaming one means changing them too.
 */
import type { RouteComponent, RouteRecordRaw } from 'vue-router';
import { toast } from '@/lib/feedback';

/**
 * The import above makes this a module, so the block adds to the types of vue-router instead of
 * replacing them. It has no effect at run time.
 */
declare module 'vue-router' {
  // Both fields are optional because redirects carry no meta at all. The tests rely on that: a
  // path whose route has no title counts as leading nowhere, so a new page needs a title to pass
  // them.
  interface RouteMeta {
    /** The title of a tab that shows the route. */
    title?: string;
    /** The frame that the window draws; the main window's when there is none. */
    layout?: 'browser' | 'spice' | 'ssh';
  }
}

/**
 * Used three times: as a page's own path, as the target of the root and as the refuge for unknown
 * paths. It must stay in PAGES, or the catch-all would redirect to an address that it matches
 * itself.
 */
export const OVERVIEW = '/dashboard/overview';

/**
 * A function and not the component itself: the router calls it on the way to the page and waits
 * for the import. If that fails, the navigation fails with it and the error reaches the router's
 * onError.
 */
type Page = () => Promise<{ default: RouteComponent }>;

/**
 * Shared by /database/mysql and /database/postgres. No props are passed along, so the current
 * route is all that the table gives the page to tell the two apart.
 */
const databases: Page = () => import('@/pages/database/relational/DatabaseManagePage.vue');
/**
 * Serves the DNS pages of DNSPod, Aliyun and Rainyun, which have separate paths, names and titles
 * but one component.
 */
const dnsRecords: Page = () => import('@/pages/cloud/dns/DnsResolvePage.vue');
/**
 * One component for all the runtimes under /env, from PHP to the hosted binaries. A further
 * runtime needs a row in PAGES with this loader, and an entry in the menu to be reached from
 * there.
 */
const environments: Page = () => import('@/pages/env/EnvListPage.vue');

/** Path, name, title and page. A page is loaded when it is first visited. */
const PAGES: [string, string, string, Page][] = [
  [OVERVIEW, 'dashboard-overview', '数据概览', () => import('@/pages/dashboard/overview/OverviewPage.vue')],
  [
    '/dashboard/resource',
    'dashboard-resource',
    '资源监控',
    () => import('@/pages/dashboard/resource/ResourceMonitorPage.vue'),
  ],
  ['/dashboard/eo', 'dashboard-eo', 'EO报表', () => import('@/pages/dashboard/edgeone/EoReportPage.vue')],
  [
    '/dashboard/web-chart',
    'dashboard-web-chart',
    '网站报表',
    () => import('@/pages/dashboard/web-chart/WebChart.vue'),
  ],
  [
    '/dashboard/cluster',
    'dashboard-cluster',
    '集群监控',
    () => import('@/pages/dashboard/cluster/ClusterMonitorPage.vue'),
  ],
  [
    '/dashboard/probe',
    'dashboard-probe',
    '探测数据',
    () => import('@/pages/dashboard/probe/ProbeVisualPage.vue'),
  ],
  ['/node/list', 'node-list', '节点列表', () => import('@/pages/node/list/NodeListPage.vue')],
  [
    '/node/container',
    'node-container',
    '容器管理',
    () => import('@/pages/node/container/ContainerManagePage.vue'),
  ],
  ['/node/image', 'node-image', '镜像管理', () => import('@/pages/node/resources/ImageManagePage.vue')],
  ['/node/network', 'node-network', '网络管理', () => import('@/pages/node/resources/NetworkManagePage.vue')],
  ['/node/volume', 'node-volume', '存储卷管理', () => import('@/pages/node/resources/VolumeManagePage.vue')],
  [
    '/node/container-editor',
    'node-container-editor',
    '容器编辑',
    () => import('@/pages/node/container-editor/ContainerEditorPage.vue'),
  ],
  ['/app', 'app-store', '应用商店', () => import('@/pages/app/store/AppStorePage.vue')],
  ['/env/php', 'env-php', 'PHP 环境', environments],
  ['/env/nodejs', 'env-nodejs', 'Node.js 环境', environments],
  ['/env/bun', 'env-bun', 'Bun 环境', environments],
  ['/env/python', 'env-python', 'Python 环境', environments],
  ['/env/go', 'env-go', 'Go 环境', environments],
  ['/env/java', 'env-java', 'Java 环境', environments],
  ['/env/binary', 'env-binary', '可执行文件托管', environments],
  [
    '/database/redis',
    'database-redis',
    'Redis 管理',
    () => import('@/pages/database/redis/RedisManagePage.vue'),
  ],
  ['/database/mysql', 'database-mysql', 'MySQL 管理', databases],
  ['/database/postgres', 'database-postgres', 'PostgreSQL 管理', databases],
  ['/logs/system', 'logs-system', '操作日志', () => import('@/pages/logs/LogsPage.vue')],
  ['/tasks/queue', 'tasks-queue', '任务队列', () => import('@/pages/tasks/QueueTasks.vue')],
  ['/downloads', 'downloads', '下载管理', () => import('@/pages/downloads/DownloadManagePage.vue')],
  ['/cloud', 'cloud-hub', '云资源', () => import('@/pages/cloud/hub/CloudHubPage.vue')],
  [
    '/cloud/credential',
    'cloud-credential',
    '凭证管理',
    () => import('@/pages/cloud/credential/CredentialPage.vue'),
  ],
  ['/cloud/panels', 'cloud-panels', '1Panel管理', () => import('@/pages/cloud/panels/PanelListPage.vue')],
  ['/cloud/s3', 'cloud-s3', '对象存储', () => import('@/pages/cloud/storage/S3Page.vue')],
  ['/cloud/sftp', 'cloud-sftp', 'SFTP管理', () => import('@/pages/cloud/storage/SftpPage.vue')],
  ['/cloud/webdav', 'cloud-webdav', 'WebDAV管理', () => import('@/pages/cloud/storage/WebdavPage.vue')],
  ['/cloud/dnspod', 'cloud-dnspod', 'DNSpod域名解析', dnsRecords],
  ['/cloud/aliyun-dns', 'cloud-aliyun-dns', '阿里云域名解析', dnsRecords],
  ['/cloud/rainyun-dns', 'cloud-rainyun-dns', '雨云域名解析', dnsRecords],
  [
    '/cloud/rainyun-servers',
    'cloud-rainyun-servers',
    '雨云云服务器',
    () => import('@/pages/cloud/rainyun-servers/RainyunServerListPage.vue'),
  ],
  ['/cloud/eo', 'cloud-eo', 'EO加速', () => import('@/pages/cloud/edgeone/EoPage.vue')],
  [
    '/cloud/eo-pages',
    'cloud-eo-pages',
    'EdgeOne Makers',
    () => import('@/pages/cloud/edgeone-pages/EoPagesPage.vue'),
  ],
  ['/cloud/ai-chat', 'cloud-ai-chat', 'AI 助手', () => import('@/pages/cloud/ai-chat/AiChatPage.vue')],
  ['/website/cert', 'website-cert', '证书管理', () => import('@/pages/website/cert/CertListPage.vue')],
  ['/website/site', 'website-site', '站点管理', () => import('@/pages/website/site/SiteManagePage.vue')],
  [
    '/website/site/edit',
    'website-site-edit',
    '站点设置',
    () => import('@/pages/website/site-edit/SiteEditPage.vue'),
  ],
  ['/system/file', 'system-file', '文件管理', () => import('@/pages/system/file/FileManagePage.vue')],
  [
    '/system/process',
    'system-process',
    '进程管理',
    () => import('@/pages/system/process/ProcessManagePage.vue'),
  ],
  [
    '/system/relayline',
    'system-relayline',
    'Relayline',
    () => import('@/pages/system/relayline/RelaylinePage.vue'),
  ],
  ['/system/backup', 'system-backup', '定时备份', () => import('@/pages/system/backup/BackupPage.vue')],
  [
    '/system/probe-task',
    'system-probe-task',
    '探测任务',
    () => import('@/pages/system/probe-task/ProbeTaskPage.vue'),
  ],
  ['/system/settings', 'system-settings', '设置', () => import('@/pages/system/settings/SettingsPage.vue')],
  [
    '/virt/overview',
    'virt-overview',
    '虚拟化概览',
    () => import('@/pages/virt/overview/VirtOverviewPage.vue'),
  ],
  ['/virt/create', 'virt-create', '创建实例', () => import('@/pages/virt/create/VirtInstanceCreatePage.vue')],
  [
    '/virt/instances',
    'virt-instances',
    '实例列表',
    () => import('@/pages/virt/instances/VirtInstanceListPage.vue'),
  ],
  ['/cluster/l2', 'cluster-l2', '辅助主控', () => import('@/pages/cluster/l2/L2MasterPage.vue')],
  [
    '/cluster/l2-deploy',
    'cluster-l2-deploy',
    '下发凭证',
    () => import('@/pages/cluster/l2-deploy/L2DeployPage.vue'),
  ],
  [
    '/cluster/certs',
    'cluster-certs',
    '云端证书',
    () => import('@/pages/cluster/certs/CloudCertListPage.vue'),
  ],
  [
    '/cluster/dnsswitch',
    'cluster-dnsswitch',
    'DNS调度',
    () => import('@/pages/cluster/dns-switch/DnsSwitchPage.vue'),
  ],
  ['/cluster/site', 'cluster-site', 'QEL站点', () => import('@/pages/cluster/site/SiteManagePage.vue')],
  [
    '/cluster/site/edit',
    'cluster-site-edit',
    'QEL站点设置',
    () => import('@/pages/cluster/site-edit/SiteEditPage.vue'),
  ],
  ['/system/firewall', 'system-firewall', '防火墙', () => import('@/pages/system/firewall/FirewallPage.vue')],
  ['/about', 'about', '关于我们', () => import('@/pages/about/AboutPage.vue')],
];

/** The frames of these windows hold everything; their routes only choose the frame. */
const emptyPage: RouteComponent = { render: () => null };

/**
 * Names have to be unique, since the router drops an earlier record when another comes with the
 * same name. The order matters less: vue-router ranks paths by how specific they are, so the
 * catch-all yields to any exact path wherever it stands. Rows of PAGES get a title but no layout
 * and therefore appear in the frame of the main window.
 */
export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: OVERVIEW },
  ...PAGES.map(([path, name, title, component]) => ({ path, name, component, meta: { title } })),
  { path: '/browser', name: 'browser', component: emptyPage, meta: { title: '浏览器', layout: 'browser' } },
  {
    path: '/spice-console',
    name: 'spice-console',
    component: emptyPage,
    meta: { title: '图形控制台', layout: 'spice' },
  },
  {
    path: '/ssh-terminal-window',
    name: 'ssh-terminal-window',
    component: emptyPage,
    meta: { title: 'SSH 终端', layout: 'ssh' },
  },
  {
    path: '/:path(.*)',
    // The pattern takes in slashes, so a single parameter holds the whole path without its leading
    // one: /云/file?path=/etc arrives as 云/file. The query is not part of it.
    redirect: ({ params }) => {
      // Runs when somebody really navigates there; router.resolve alone does not call a redirect
      // and so gives no warning.
      toast.warning(`页面 "/${params.path}" 不存在，已返回概览`);
      // The router carries the query and hash of the old address over to a redirect's target
      // unless the target has its own, so both are emptied here. Otherwise the overview would open
      // with parameters that were meant for another page.
      return { path: OVERVIEW, query: {}, hash: '' };
    },
  },
];
