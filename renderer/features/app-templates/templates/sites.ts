/*
 * Lists the site builders as presets for `category`. Their setup hints send the operator to
 * `mysql8:3306`, which works because that container's name is locked and both sides join the same
 * network by default. Renaming the MySQL 8 container would make these texts wrong.
 */
import { category, port } from './category';

/**
 * All of them listen on 80, so none fixes a node port: `port(80)` leaves `hostPort` empty and the
 * notice names no port taken. Typecho and Discuz! give no icon and are shown with that of the
 * category.
 */
export const SITE_APPS = category('site', [
  {
    id: 'wordpress',
    order: 20,
    name: 'WordPress',
    description: 'PHP 开源博客与内容管理系统',
    icon: 'wordpress',
    images: [
      'wordpress:7.1.0-php8.3-apache',
      'wordpress:7.1.0-php8.4-apache',
      'wordpress:7.1.0-php8.5-apache',
      'wordpress:7.1.0-php8.2-apache',
      'wordpress:7.0.4-php8.3-apache',
    ],
    ports: [port(80)],
    volumes: ['/var/www/html', '/www-config'],
    labels: ['kvr.kind=php'],
    detail:
      '流行的博客与内容管理系统，主题和插件丰富。使用带 Apache 的官方镜像，标签中注明了 PHP 版本；程序和上传的文件保存在 /var/www/html，安装后也会出现在“PHP 环境”中。',
    firstUse: '请先安装 MySQL 并创建数据库；首次访问进入安装向导，数据库主机填写 mysql8:3306，然后创建管理员',
  },
  {
    id: 'typecho',
    order: 30,
    name: 'Typecho',
    description: '轻量级 PHP 开源博客程序',
    images: [
      'joyqi/typecho:nightly-php8.2-apache',
      'joyqi/typecho:nightly-php7.4-apache',
      'joyqi/typecho:nightly-php8.0-apache',
    ],
    ports: [port(80)],
    volumes: ['/app'],
    detail:
      '简洁轻量的博客程序，原生支持 Markdown 写作。使用带 Apache 的官方每日构建镜像，标签中注明了 PHP 版本；程序、主题和附件保存在 /app。',
    firstUse: '请先安装 MySQL 并创建数据库；首次访问进入安装向导，数据库地址填写 mysql8:3306，然后创建管理员',
  },
  {
    id: 'discuz',
    order: 40,
    name: 'Discuz!',
    description: 'PHP 开源论坛社区程序',
    images: ['tencentci/discuz:latest'],
    ports: [port(80)],
    volumes: ['/var/www/html'],
    detail:
      '老牌的中文论坛程序，提供版块、用户组、积分和插件体系。镜像自带 PHP 运行环境，程序和附件保存在 /var/www/html。',
    firstUse:
      '空的数据目录会遮住镜像中的程序，须先把镜像内 /var/www/html 的文件复制到节点的数据目录；首次访问进入安装向导，数据库服务器填写 mysql8:3306，然后创建管理员',
  },
  {
    id: 'answer',
    order: 380,
    name: 'Apache Answer',
    description: 'Apache 开源问答社区平台',
    icon: 'answer',
    images: ['apache/answer:2.0.2', 'apache/answer:2.0.1'],
    ports: [port(80)],
    volumes: ['/data'],
    detail:
      '搭建问答社区、帮助中心或团队知识库，支持标签、投票和声望。使用官方镜像，配置和上传的文件保存在 /data。',
    firstUse: '首次访问进入安装向导，选择数据库并创建管理员；选用 MySQL 时，数据库主机填写 mysql8:3306',
  },
]);
