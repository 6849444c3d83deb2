import { agent, type AgentReply, type RequestOptions } from '@/lib/agent';
import { path } from '@/lib/path';
import type {
  BackupSource,
  DatabaseBackupListing,
  DatabaseServerStatus,
  DatabaseSyncResult,
  DiscoveredInstance,
  EngineSegment,
  Instance,
  ManagedDatabaseRecord,
  NewDatabase,
  PerformanceState,
  PresetApplyResult,
} from './types';

/** The agent logs in to MySQL with the password in a request's body; it reaches PostgreSQL from inside the container. */
const DIALECTS = {
  mysql: { logsIn: true, performanceQuery: '/performance/query' },
  pg: { logsIn: false, performanceQuery: '/performance' },
} satisfies Record<EngineSegment, object>;

const READ_TIMEOUT = 10_000;
const WRITE_TIMEOUT = 15_000;

/** The data of a reply, of which the agent may leave out whatever is empty. */
type Sparse<Data> = { [Key in keyof Data]?: Data[Key] | null };

async function send<Data>(
  { engine, nodeId, container }: Instance,
  method: string,
  rest: string,
  options: RequestOptions,
): Promise<Data | undefined> {
  const place = path`/dbmanage/${engine}/${container}` + rest;
  const { data } = await agent(nodeId).reply<AgentReply<Data>>(method, place, {
    timeout: WRITE_TIMEOUT,
    ...options,
  });
  return data;
}

const asSuperuser = ({ engine, password = '' }: Instance, body?: object) =>
  DIALECTS[engine].logsIn ? { password, ...body } : body;

/** A request that has nothing to say but the login, and is a plain GET where none is needed. */
function query<Data>(instance: Instance, rest: string, options: RequestOptions) {
  const body = asSuperuser(instance);
  return send<Data>(instance, body ? 'POST' : 'GET', rest, { timeout: READ_TIMEOUT, body, ...options });
}

async function startTask(instance: Instance, rest: string, refused: string, body?: object): Promise<string> {
  const started = await send<{ taskId?: string }>(instance, 'POST', rest, { refused, body });
  if (!started?.taskId) throw new Error(refused);
  return started.taskId;
}

export async function discoverInstances(
  engine: EngineSegment,
  nodeId: string,
  failed?: string,
): Promise<DiscoveredInstance[]> {
  const data = await agent(nodeId).get<Sparse<{ containers: DiscoveredInstance[] }> | undefined>(
    path`/dbmanage/${engine}/discover`,
    { timeout: READ_TIMEOUT, refused: '探测失败', failed },
  );
  return data?.containers ?? [];
}

/** A wrong root password is no failure: it comes back as `authValid` false. */
export async function readServerStatus(instance: Instance): Promise<DatabaseServerStatus> {
  const status = await query<DatabaseServerStatus>(instance, '/status', { refused: '获取状态失败' });
  if (!status) throw new Error('获取状态失败');
  return status;
}

export const listDatabases = async (instance: Instance, options?: RequestOptions) =>
  (await send<ManagedDatabaseRecord[]>(instance, 'GET', '/databases', {
    timeout: READ_TIMEOUT,
    refused: '获取列表失败',
    ...options,
  })) ?? [];

export const createDatabase = (instance: Instance, database: NewDatabase) =>
  send(instance, 'POST', '/databases', { refused: '创建失败', body: asSuperuser(instance, database) });

/** Drops the database's user too. */
export const deleteDatabase = (instance: Instance, dbName: string) =>
  send(instance, 'DELETE', path`/databases/${dbName}`, {
    refused: '删除失败',
    body: asSuperuser(instance, { dropUser: true }),
  });

export const changeUserPassword = (instance: Instance, dbName: string, newPassword: string) =>
  send(instance, 'PUT', path`/databases/${dbName}/password`, {
    refused: '修改失败',
    body: asSuperuser(instance, { newPassword }),
  });

/** Corrects the agent's records, never the server's data. */
export const syncDatabases = async (instance: Instance) =>
  (await query<DatabaseSyncResult>(instance, '/sync', { timeout: 30_000, refused: '同步失败' })) ?? {};

export async function listBackups(instance: Instance, dbName: string): Promise<DatabaseBackupListing> {
  const listing = await send<Sparse<DatabaseBackupListing>>(
    instance,
    'GET',
    path`/databases/${dbName}/backups`,
    { timeout: READ_TIMEOUT, refused: '获取备份列表失败' },
  );
  return { self: listing?.self ?? [], upload: listing?.upload ?? [] };
}

/** Returns the id of the node's task. */
export const createBackup = (instance: Instance, dbName: string) =>
  startTask(instance, path`/databases/${dbName}/backup`, '创建备份失败');

/** Returns the id of the node's task. */
export const restoreBackup = (instance: Instance, dbName: string, fileName: string, source: BackupSource) =>
  startTask(instance, path`/databases/${dbName}/restore`, '还原失败', { fileName, source });

export const deleteBackup = (instance: Instance, dbName: string, fileName: string, source: BackupSource) =>
  send(instance, 'DELETE', path`/databases/${dbName}/backups?` + new URLSearchParams({ fileName, source }), {
    timeout: READ_TIMEOUT,
    refused: '删除失败',
  });

export async function readPerformance(instance: Instance): Promise<PerformanceState> {
  const state = await query<Sparse<PerformanceState>>(instance, DIALECTS[instance.engine].performanceQuery, {
    refused: '查询失败',
    failed: '获取参数失败',
  });
  if (!state) throw new Error('查询失败');
  return {
    presets: state.presets ?? [],
    params: state.params ?? [],
    currentPresetId: state.currentPresetId ?? '',
  };
}

export const applyPreset = async (instance: Instance, presetId: string) =>
  (await send<PresetApplyResult>(instance, 'PUT', '/performance', {
    refused: '应用失败',
    body: asSuperuser(instance, { presetId }),
  })) ?? {};

/** MySQL only. Returns the id of the node's task, which may restart the container. */
export const resetRootPassword = (instance: Instance, newPassword: string) =>
  startTask(instance, '/reset-root', '重置失败', { newPassword, oldPassword: instance.password ?? '' });

/** PostgreSQL only. The password is in force when the reply comes. */
export async function resetPostgresPassword(instance: Instance, newPassword: string): Promise<undefined> {
  await send(instance, 'POST', '/reset-postgres', { refused: '重置失败', body: { newPassword } });
}
