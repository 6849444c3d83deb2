import type { IconDefinition } from '@fortawesome/fontawesome-common-types';
import {
  faBolt,
  faCloud,
  faCloudRain,
  faDatabase,
  faFileCode,
  faFolderOpen,
  faGlobe,
  faKey,
  faRobot,
  faServer,
  faTerminal,
} from '@fortawesome/free-solid-svg-icons';
import { si1panel, type SimpleIcon } from 'simple-icons';

export interface Card {
  title: string;
  description: string;
  icon: IconDefinition | SimpleIcon;
  /** A route, or the name of an action. */
  target: string;
}

export const SSH_TERMINAL = 'ssh-terminal-window';

export const board: { title: string; cards: Card[] }[] = [
  {
    title: '本机服务',
    cards: [
      {
        title: '凭证管理',
        description: '管理云服务 API 密钥与访问凭证',
        icon: faKey,
        target: '/cloud/credential',
      },
      {
        title: 'AI 小助手',
        description: 'AI 大模型智能对话助手',
        icon: faRobot,
        target: '/cloud/ai-chat',
      },
    ],
  },
  {
    title: '通用云工具',
    cards: [
      { title: 'S3 存储桶', description: '管理对象存储桶与文件', icon: faDatabase, target: '/cloud/s3' },
      {
        title: 'SFTP 管理',
        description: '通过 SFTP 协议管理远程文件',
        icon: faFolderOpen,
        target: '/cloud/sftp',
      },
      {
        title: 'WebDAV 管理',
        description: '通过 WebDAV 协议管理远程文件',
        icon: faCloud,
        target: '/cloud/webdav',
      },
      {
        title: 'SSH 终端',
        description: '远程 SSH 终端连接与操作（独立窗口）',
        icon: faTerminal,
        target: SSH_TERMINAL,
      },
      {
        title: '1Panel管理',
        description: '1Panel 自动登录与内置浏览器打开',
        icon: si1panel,
        target: '/cloud/panels',
      },
    ],
  },
  {
    title: '腾讯云',
    cards: [
      { title: '域名解析', description: '管理 DNSPod 域名解析记录', icon: faGlobe, target: '/cloud/dnspod' },
      { title: 'EdgeOne', description: 'EdgeOne CDN 加速与安全防护', icon: faBolt, target: '/cloud/eo' },
      {
        title: 'EdgeOne Makers',
        description: 'EdgeOne Makers 静态站点部署（原 EdgeOne Pages）',
        icon: faFileCode,
        target: '/cloud/eo-pages',
      },
    ],
  },
  {
    title: '阿里云',
    cards: [
      {
        title: '域名解析',
        description: '管理阿里云 DNS 域名解析记录',
        icon: faGlobe,
        target: '/cloud/aliyun-dns',
      },
    ],
  },
  {
    title: '雨云',
    cards: [
      {
        title: '域名解析',
        description: '管理雨云 DNS 域名解析记录',
        icon: faCloudRain,
        target: '/cloud/rainyun-dns',
      },
      {
        title: '云服务器',
        description: '管理雨云云服务器',
        icon: faServer,
        target: '/cloud/rainyun-servers',
      },
    ],
  },
];
