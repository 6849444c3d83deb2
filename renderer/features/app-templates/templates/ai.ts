/*
 * Lists the AI applications as short presets, which `category` turns into full templates with
 * defaults and a generated notice when the module loads.
 */
import { category, port } from './category';

/**
 * `maxkb` fixes no node port, so its notice names none; `astrbot` fixes two, and its notice lists
 * 6185 and 6199 as taken.
 */
export const AI_APPS = category('ai', [
  {
    id: 'maxkb',
    order: 100,
    name: 'MaxKB',
    description: '基于大模型的知识库与智能体平台',
    icon: 'dependabot',
    images: ['1panel/maxkb:v2', '1panel/maxkb:v2.10.4-lts'],
    ports: [port(8080)],
    volumes: ['/opt/maxkb'],
    detail:
      '基于大模型和检索增强的知识库问答平台，可上传文档、编排智能体。官方镜像自带数据库，内存占用较高；全部数据保存在 /opt/maxkb。',
    login: 'admin / MaxKB@123..',
    firstUse: '首次登录后修改默认密码',
  },
  {
    id: 'astrbot',
    order: 230,
    name: 'AstrBot',
    description: '接入多种聊天平台的 AI 机器人框架',
    icon: 'streamlabs',
    images: [
      'soulter/astrbot:v4.27.4',
      'soulter/astrbot:v4.27.3',
      'soulter/astrbot:v4.27.2',
      'soulter/astrbot:v4.26.8',
    ],
    ports: [port(6185, 6185), port(6199, 6199)],
    volumes: ['/AstrBot/data'],
    detail:
      '把大模型接入多种聊天平台的机器人框架，带网页管理面板和插件市场。使用官方镜像，配置、插件和会话保存在 /AstrBot/data。',
    login: 'astrbot / 首次启动随机生成，见容器日志',
    firstUse: '用日志中的初始密码登录，再按提示设置新账户密码',
  },
]);
