import type { AiScenarioKey } from '@bridge/ai';
import type { ServiceType } from '@/features/containers/serviceContainers';
import { resetPostgresPassword, resetRootPassword } from '@/features/databases/api';
import type { DatabaseServerStatus, EngineSegment, Instance } from '@/features/databases/types';

/** All that differs between the MySQL page and the PostgreSQL page. */
export interface Engine {
  segment: EngineSegment;
  name: string;
  /** The program inside the container. */
  server: string;
  port: string;
  scenario: AiScenarioKey;
  /** Under which the superuser's password is stored. */
  serviceType: ServiceType;
  /** The container that discovery chooses when it may. */
  preferredContainer?: string;
  discovery: { failed: string; hint: string };
  /** Nothing can be managed without the stored root password. */
  needsRootPassword: boolean;
  startingPhase: 'mysqldStarting' | 'pgStarting';
  isStarting: (status: DatabaseServerStatus) => boolean;
  isReady: (status: DatabaseServerStatus) => boolean;
  /** A database that this user owns has no password of its own. */
  superuserOwner?: string;
  /** The charset of every new database, where the operator has no choice. */
  fixedCharset?: string;
  reset: {
    title: string;
    description: string;
    /** Returns the id of the node's task, where the reset is one. */
    send: (instance: Instance, newPassword: string) => Promise<string | undefined>;
    accepted: string;
  };
  presets: {
    description: string;
    /** Stands in place of the query while the container is stopped. */
    stoppedNotice?: string;
    /** The toast, before the preset's name. */
    applied: string;
    /** Shown after every preset, or only when the agent asks for a restart. */
    restartNote: { kind: 'info' | 'warning'; text: string; always: boolean };
    readsAgain: boolean;
  };
}

export const MYSQL: Engine = {
  segment: 'mysql',
  name: 'MySQL',
  server: 'mysqld',
  port: '3306',
  scenario: 'mysql-manage',
  serviceType: 'mysql',
  preferredContainer: 'mysql8',
  discovery: { failed: '请求失败', hint: '' },
  needsRootPassword: true,
  startingPhase: 'mysqldStarting',
  isStarting: ({ authState }) => authState === 'starting',
  isReady: ({ authValid }) => authValid === true,
  reset: {
    title: 'Root 密码',
    description: '修改 MySQL root 用户密码。修改过程可能需要重启容器，请耐心等待任务完成。',
    send: resetRootPassword,
    accepted: '重置任务已创建',
  },
  presets: {
    description: '根据服务器内存选择预设方案，应用后即时生效并持久化到配置文件。',
    applied: '已应用方案：',
    restartNote: { kind: 'info', text: '部分参数需重启容器后完全生效', always: true },
    readsAgain: false,
  },
};

export const POSTGRES: Engine = {
  segment: 'pg',
  name: 'PostgreSQL',
  server: 'PostgreSQL',
  port: '5432',
  scenario: 'pg-manage',
  serviceType: 'postgres',
  discovery: { failed: '探测失败', hint: '，可能是被控节点尚未更新' },
  needsRootPassword: false,
  startingPhase: 'pgStarting',
  isStarting: ({ reachable }) => reachable !== true,
  isReady: ({ reachable }) => reachable === true,
  superuserOwner: 'postgres',
  fixedCharset: 'UTF8',
  reset: {
    title: 'postgres 密码',
    description:
      '修改 PostgreSQL 超级用户（postgres）密码，即时生效，无需重启容器。 该密码用于外部工具连接数据库；平台自身的管理操作不依赖此密码。',
    send: resetPostgresPassword,
    accepted: 'postgres 密码已重置',
  },
  presets: {
    description:
      '根据服务器内存选择预设方案，保存到 postgresql.auto.conf；部分参数（shared_buffers、 max_connections 等）需重启容器后完全生效。',
    stoppedNotice: '容器未运行，无法查询性能参数',
    applied: '已保存方案：',
    restartNote: {
      kind: 'warning',
      text: '部分参数需重启容器后完全生效，请使用工具栏「重启」按钮',
      always: false,
    },
    readsAgain: true,
  },
};

export const ENGINES_BY_ROUTE: Record<string, Engine> = {
  'database-mysql': MYSQL,
  'database-postgres': POSTGRES,
};
