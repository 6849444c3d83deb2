/*
 * Describes the database servers and their web clients as presets, which `category` completes on
 * import with the network, the time zone and a notice. The servers that other containers address
 * by name set `containerName`, which also locks that name. Password fields and the Redis start
 * command are built first, because the presets take them in as values. Texts repeat some ports,
 * paths and variable names by hand, so a change to one of these must be made in both places.
 */
import { category, passwordField, port, TIME_ZONE } from './category';

/**
 * One object shared by the three MySQL templates, so a change to it reaches them all. The key is
 * also written out in their `login` texts, which tell the operator where the initial password
 * comes from.
 */
const MYSQL_ROOT_PASSWORD = passwordField('MYSQL_ROOT_PASSWORD', {
  label: 'root 密码',
  description: 'MySQL root 用户的初始密码',
});

/**
 * Used both as a volume and in the start command, so the configuration file lies in a mounted
 * folder and outlives the container. `touch` creates the file only if it is missing and leaves
 * existing settings alone. The steps are joined with `&&`, so the server is not started after a
 * failed one, and `exec` lets it take the place of the shell. The command wraps them in double
 * quotes, so no step may contain one.
 */
const REDIS_FOLDER = '/usr/local/etc/redis';
/** The image has no configuration file, and the server does not start on a missing one. */
const START_REDIS = [
  `touch ${REDIS_FOLDER}/redis.conf`,
  `chown -R redis ${REDIS_FOLDER}`,
  `exec docker-entrypoint.sh redis-server ${REDIS_FOLDER}/redis.conf`,
].join(' && ');

/**
 * The second number of `port` is the one taken on the node, and it must be unique in the whole
 * catalogue. Other containers do not use it: they reach MySQL 9 at `mysql9:3306`, though the node
 * publishes it on 3308. `behindCaddy: false` drops the advice to use a reverse proxy from the
 * notice; phpMyAdmin and CloudBeaver serve web pages and keep it. A given `env` replaces the
 * default list instead of adding to it, which is why phpMyAdmin names `TIME_ZONE` again.
 */
export const DATABASE_APPS = category('db', [
  {
    id: 'mysql8',
    order: 20,
    name: 'MySQL 8',
    description: '关系型数据库 MySQL 的 8.4 版本',
    icon: 'mysql',
    images: ['mysql:8.4.9', 'mysql:8.4.11'],
    ports: [port(3306, 3306)],
    volumes: ['/var/lib/mysql', '/var/log/mysql', '/etc/mysql/conf.d', '/backup'],
    containerName: 'mysql8',
    command: '--log-bin-trust-function-creators=1',
    fields: [MYSQL_ROOT_PASSWORD],
    initFiles: ['/etc/my.cnf'],
    detail:
      '广泛使用的开源关系型数据库，8.4 是长期支持版本，适合大多数网站和应用。使用官方镜像，数据保存在 /var/lib/mysql，自定义配置放在 /etc/mysql/conf.d。',
    login: 'root / 安装时生成的 MYSQL_ROOT_PASSWORD',
    firstUse: '其他容器通过 mysql8:3306 连接；安装后可在“MySQL 管理”中创建数据库和用户',
    behindCaddy: false,
  },
  {
    id: 'pg18',
    order: 21,
    name: 'PostgreSQL 18',
    description: '开源对象关系型数据库 PostgreSQL 18',
    icon: 'postgresql',
    images: ['postgres:18.4', 'postgres:18.6'],
    ports: [port(5432, 5432)],
    volumes: ['/var/lib/postgresql', '/backup'],
    containerName: 'pg18',
    fields: [
      passwordField('POSTGRES_PASSWORD', {
        label: 'postgres 密码',
        description: 'PostgreSQL 超级用户（postgres）的初始密码',
      }),
    ],
    detail:
      '功能完备的开源对象关系型数据库，支持 JSON、全文检索和丰富的扩展。使用官方镜像，数据保存在 /var/lib/postgresql，备份文件放在 /backup。',
    login: 'postgres / 安装时生成的 POSTGRES_PASSWORD',
    firstUse: '其他容器通过 pg18:5432 连接；安装后可在“PostgreSQL 管理”中创建数据库和用户',
    behindCaddy: false,
  },
  {
    id: 'mysql9',
    order: 25,
    name: 'MySQL 9',
    description: '关系型数据库 MySQL 的 9.x 版本',
    icon: 'mysql',
    images: ['mysql:9.7.2'],
    ports: [port(3306, 3308)],
    volumes: ['/var/lib/mysql', '/var/log/mysql', '/etc/mysql/conf.d', '/backup'],
    containerName: 'mysql9',
    command: '--log-bin-trust-function-creators=1',
    fields: [MYSQL_ROOT_PASSWORD],
    initFiles: ['/etc/my.cnf'],
    detail:
      'MySQL 的 9.x 版本，包含较新的特性，已不支持 mysql_native_password 认证；需要它的旧程序请选用 MySQL 5，或选用 MySQL 8 并在启动命令中加上 --mysql-native-password=ON。使用官方镜像，数据保存在 /var/lib/mysql。',
    login: 'root / 安装时生成的 MYSQL_ROOT_PASSWORD',
    firstUse: '其他容器通过 mysql9:3306 连接；安装后可在“MySQL 管理”中创建数据库和用户',
    behindCaddy: false,
  },
  {
    id: 'mysql5',
    order: 30,
    name: 'MySQL 5',
    description: '关系型数据库 MySQL 的 5.x 旧版本',
    icon: 'mysql',
    images: ['mysql:5.7.44', 'mysql:5.6.51'],
    ports: [port(3306, 3307)],
    volumes: ['/var/lib/mysql', '/var/log/mysql', '/etc/mysql/conf.d', '/backup'],
    containerName: 'mysql5',
    command: [
      '--character-set-server=utf8mb4',
      '--collation-server=utf8mb4_general_ci',
      '--explicit_defaults_for_timestamp=true',
      '--lower_case_table_names=1',
    ].join(' '),
    fields: [MYSQL_ROOT_PASSWORD],
    detail:
      'MySQL 的 5.7 与 5.6 版本，官方已停止维护，仅供无法升级的旧程序使用。使用官方镜像，默认字符集为 utf8mb4，表名不区分大小写，数据保存在 /var/lib/mysql。',
    login: 'root / 安装时生成的 MYSQL_ROOT_PASSWORD',
    firstUse: '其他容器通过 mysql5:3306 连接；安装后可在“MySQL 管理”中创建数据库和用户',
    behindCaddy: false,
  },
  {
    id: 'redis',
    order: 40,
    name: 'Redis',
    description: '内存键值数据库，常用作缓存与队列',
    icon: 'redis',
    images: ['redis:8.8.0', 'redis:8.8.1', 'redis:8.8.2'],
    ports: [port(6379, 6379)],
    volumes: ['/data', REDIS_FOLDER],
    containerName: 'redis',
    command: `sh -c "${START_REDIS}"`,
    detail:
      '高性能的内存键值数据库，常用作缓存、会话存储和消息队列。使用官方镜像，按 /usr/local/etc/redis/redis.conf 启动，持久化文件保存在 /data。',
    firstUse: '默认无密码，需在 redis.conf 中用 requirepass 设置；其他容器通过 redis:6379 连接',
    behindCaddy: false,
  },
  {
    id: 'phpmyadmin',
    order: 50,
    name: 'phpMyAdmin',
    description: 'MySQL 数据库的网页管理工具',
    icon: 'phpmyadmin',
    images: ['phpmyadmin:5.2.3'],
    ports: [port(80, 8880)],
    containerName: 'phpmyadmin',
    runAsRoot: false,
    env: [TIME_ZONE, { key: 'PMA_ARBITRARY', value: '1' }, { key: 'UPLOAD_LIMIT', value: '100M' }],
    detail:
      '在浏览器中管理 MySQL：浏览和编辑数据、执行 SQL、导入导出。使用官方镜像，可连接任意数据库服务器；导入文件的大小上限由环境变量 UPLOAD_LIMIT 设置。',
    firstUse: '登录页填写数据库服务器地址（如 mysql8）及数据库自身的账号密码',
  },
  {
    id: 'tdengine',
    order: 240,
    name: 'TDengine',
    description: '面向物联网的高性能时序数据库',
    icon: 'codesandbox',
    images: [
      'tdengine/tsdb:3.4.1.13',
      'tdengine/tsdb:3.4.1.6',
      'tdengine/tdengine:3.3.6.13',
      'tdengine/tdengine:3.3.4.3',
    ],
    ports: [port(6030, 6030), port(6041, 6041)],
    volumes: ['/var/lib/taos', '/var/log/taos'],
    detail:
      '为物联网和工业场景设计的时序数据库，使用 SQL 写入和查询。官方镜像的名称已由 tdengine 改为 tsdb；数据保存在 /var/lib/taos，日志在 /var/log/taos。',
    login: 'root / taosdata',
    firstUse:
      '安装前请用环境变量 TAOS_ROOT_PASSWORD 设置 root 的密码；日后在数据库中修改密码时，须同时修改这个变量，否则容器重启后无法启动；6030 用于原生连接，6041 用于 REST 接口，默认都只发布在节点的 127.0.0.1 上',
    behindCaddy: false,
  },
  {
    id: 'cloudbeaver',
    order: 350,
    name: 'CloudBeaver',
    description: '网页版多数据库管理客户端',
    icon: 'dbeaver',
    images: ['dbeaver/cloudbeaver:26.2.0', 'dbeaver/cloudbeaver:26.1.5', 'dbeaver/cloudbeaver:26.0.5'],
    ports: [port(8978)],
    volumes: ['/opt/cloudbeaver/workspace'],
    detail:
      'DBeaver 的网页版，可管理 MySQL、PostgreSQL、SQLite 等多种数据库。使用官方的社区版镜像，连接和用户保存在 /opt/cloudbeaver/workspace。',
    firstUse: '首次访问进入配置向导，创建管理员账户；连接本节点的 MySQL 8 时，主机填写 mysql8:3306',
  },
]);
