/*
 * Holds the navigation of the shell as plain data: the groups and links of the side menu, and a
 * separate list of shortcuts. Routes are written here as text, so nothing but the test of the
 * routes ties them to the table of pages; a path changed there has to be changed here as well.
 */
import type { IconDefinition } from '@fortawesome/fontawesome-common-types';
import {
  faCartShopping,
  faChartColumn,
  faClockRotateLeft,
  faCubes,
  faDatabase,
  faDiagramProject,
  faDownload,
  faFolder,
  faGears,
  faGlobe,
  faLayerGroup,
  faListCheck,
  faMicrochip,
  faServer,
} from '@fortawesome/free-solid-svg-icons';

/**
 * With entries an item is a group and its key need not be a route: /website has no page. Without
 * entries the key itself is the target, as with /cloud.
 */
interface MenuItem {
  /**
   * Independent of the title in the routes: /system/firewall is 端口管理 here and 防火墙 there.
   */
  label: string;
  icon: IconDefinition;
  /** A route, or the name under which a group is opened and closed. */
  key: string;
  /** Label and route of what a group holds. */
  entries?: [string, string][];
}

/**
 * A group's key does not have to be the start of its entries' paths: /node holds /app, and
 * /system/file stands on its own beside the group /system. Keys have to differ from one another,
 * since a group is opened and closed by its key.
 */
export const menu: MenuItem[] = [
  {
    label: '数据大屏',
    icon: faChartColumn,
    key: '/dashboard',
    entries: [
      ['数据概览', '/dashboard/overview'],
      ['资源监控', '/dashboard/resource'],
      ['EdgeOne', '/dashboard/eo'],
      ['网站报表', '/dashboard/web-chart'],
      ['探测数据', '/dashboard/probe'],
      ['集群监控', '/dashboard/cluster'],
    ],
  },
  {
    label: '网站管理',
    icon: faGlobe,
    key: '/website',
    entries: [
      ['站点列表', '/website/site'],
      ['证书中心', '/website/cert'],
    ],
  },
  {
    label: '运行环境',
    icon: faServer,
    key: '/env',
    entries: [
      ['PHP', '/env/php'],
      ['Node.js', '/env/nodejs'],
      ['Bun', '/env/bun'],
      ['Python', '/env/python'],
      ['GoLang', '/env/go'],
      ['Java', '/env/java'],
      ['二进制', '/env/binary'],
    ],
  },
  {
    label: '数据库',
    icon: faDatabase,
    key: '/database',
    entries: [
      ['MySQL管理', '/database/mysql'],
      ['PostgreSQL', '/database/postgres'],
      ['Redis 管理', '/database/redis'],
    ],
  },
  {
    label: '应用商店',
    icon: faCartShopping,
    key: '/node',
    entries: [
      ['应用安装', '/app'],
      ['容器管理', '/node/container'],
    ],
  },
  { label: '云端资源', icon: faCubes, key: '/cloud' },
  { label: '文件管理', icon: faFolder, key: '/system/file' },
  {
    label: '虚拟化',
    icon: faMicrochip,
    key: '/virt',
    entries: [
      ['状态概览', '/virt/overview'],
      ['实例列表', '/virt/instances'],
    ],
  },
  {
    label: '系统功能',
    icon: faGears,
    key: '/system',
    entries: [
      ['进程查看', '/system/process'],
      ['Relayline', '/system/relayline'],
      ['端口管理', '/system/firewall'],
      ['定时备份', '/system/backup'],
      ['探测任务', '/system/probe-task'],
    ],
  },
  {
    label: '集群控制',
    icon: faLayerGroup,
    key: '/cluster',
    entries: [
      ['辅助主控', '/cluster/l2'],
      ['下发凭证', '/cluster/l2-deploy'],
      ['云端证书', '/cluster/certs'],
      ['DNS调度', '/cluster/dnsswitch'],
      ['QEL站点', '/cluster/site'],
    ],
  },
];

/**
 * These have no entries, so each key must be a route that leads to a page.
 */
export const shortcuts: MenuItem[] = [
  { label: '节点列表', icon: faDiagramProject, key: '/node/list' },
  { label: '任务队列', icon: faListCheck, key: '/tasks/queue' },
  { label: '系统日志', icon: faClockRotateLeft, key: '/logs/system' },
  { label: '下载管理', icon: faDownload, key: '/downloads' },
];
