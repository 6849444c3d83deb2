/*
 * Lists the file sharing applications as presets, completed by `category` when the module loads.
 * None gives a container name, so their names stay unlocked, and none sets `behindCaddy`, so each
 * notice ends with the advice to go through Caddy.
 */
import { category, port, TIME_ZONE } from './category';

/**
 * Each entry fixes its node port, which no other template may take: kodbox listens on 80 inside
 * but is published on 8180, and ZFile holds 8080. OpenList adds `UMASK` and therefore has to
 * repeat `TIME_ZONE`, because a given `env` replaces the default one.
 */
export const NETDISK_APPS = category('netdisk', [
  {
    id: 'openlist',
    order: 150,
    name: 'OpenList',
    description: '聚合多种网盘与存储的文件列表程序',
    icon: 'dask',
    images: ['openlistteam/openlist:v4.2.5', 'openlistteam/openlist:v4.2.4'],
    ports: [port(5244, 5244)],
    volumes: ['/opt/openlist/data'],
    env: [{ key: 'UMASK', value: '022' }, TIME_ZONE],
    detail:
      '把多种网盘、对象存储和本地目录挂载到同一个网页中，支持在线预览和 WebDAV。使用官方镜像，配置和数据库保存在 /opt/openlist/data。',
    login: 'admin / 首次启动随机生成，见容器日志',
    firstUse: '从容器日志取得初始密码；可在容器内执行 ./openlist admin set 新密码 重设',
  },
  {
    id: 'zfile',
    order: 160,
    name: 'ZFile',
    description: '聚合多种存储源的在线网盘程序',
    icon: 'files',
    images: [
      'zhaojun1998/zfile:4.5.0',
      'zhaojun1998/zfile:4.4.0',
      'zhaojun1998/zfile:4.3.3',
      'zhaojun1998/zfile:4.2.0',
      'zhaojun1998/zfile:4.1.5',
    ],
    ports: [port(8080, 8080)],
    volumes: ['/root/.zfile-v4/db', '/root/.zfile-v4/logs', '/data/file'],
    detail:
      '把本地目录、对象存储和网盘展示为一个在线文件站，支持预览和直链。使用作者发布的镜像，数据库保存在 /root/.zfile-v4/db，本地文件放在 /data/file。',
    firstUse: '首次访问进入初始化页，设置站点名称和管理员账号密码',
  },
  {
    id: 'kodbox',
    order: 190,
    name: '可道云',
    description: '可道云网盘与在线文件管理系统',
    icon: 'bookstack',
    images: ['kodcloud/kodbox:latest', 'kodcloud/kodbox:1.49.01'],
    ports: [port(80, 8180)],
    volumes: ['/var/www/html'],
    detail:
      '界面接近桌面系统的私有网盘，支持在线编辑、分享和多人协作。使用官方镜像，程序和用户的文件保存在 /var/www/html。',
    firstUse: '首次访问进入安装页，选择数据库并设置管理员密码',
  },
  {
    id: 'filecodebox',
    order: 200,
    name: '文件快递柜',
    description: '凭取件码分享文件与文本的快传工具',
    icon: 'box',
    images: [
      'lanol/filecodebox:2.5.4',
      'lanol/filecodebox:2.5',
      'lanol/filecodebox:2.4.0',
      'lanol/filecodebox:latest',
    ],
    ports: [port(12345, 12345)],
    volumes: ['/app/data'],
    detail:
      '像取快递一样分享文件和文本：上传后得到取件码，对方无需注册即可领取。使用作者发布的镜像，文件和数据库保存在 /app/data。',
    firstUse: '首次访问进入初始化页，设置管理员密码；后台地址为 /#/admin',
  },
]);
