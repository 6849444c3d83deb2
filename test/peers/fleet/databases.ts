/*
 * Builds the database routes of one engine, with the differences between MySQL and PostgreSQL
 * drawn from `ENGINES` or decided by a check of `engine`. Two views of the databases are kept:
 * `owners` is what the server holds, `records` what the agent knows. Creating and deleting change
 * both, and a sync brings the records in line with the owners. Most requests that act on the
 * server pass through `loggedIn` first; the MySQL root reset does not, as it must work without the
 * old password.
 */
import type { DatabaseServer } from './database-servers';
import { good, Refusal, type Call, type Family } from './routes';

/**
 * The buffer sizes are in MB, the unit that the performance reply gives for them.
 */
const MEMORY_PRESETS = [
  { id: 'small', name: '1-2 GB', hint: '小型站点', buffer: '256', connections: '100' },
  { id: 'medium', name: '2-4 GB', hint: '多个站点共用', buffer: '1024', connections: '300' },
  { id: 'large', name: '4-8 GB', hint: '专用数据库服务器', buffer: '3072', connections: '600' },
];

const ENGINES = {
  mysql: {
    containerNames: ['mysql9', 'mysql8', 'mysql5'],
    /** Of the requests that send nothing but the root password. */
    queryMethod: 'POST',
    performanceQuery: 'performance/query',
    bufferKey: 'innodb_buffer_pool_size',
    defaults: { charset: 'utf8mb4', collate: 'utf8mb4_0900_ai_ci' },
  },
  pg: {
    containerNames: ['pg18'],
    queryMethod: 'GET',
    performanceQuery: 'performance',
    bufferKey: 'shared_buffers',
    defaults: { charset: 'UTF8', collate: 'en_US.utf8' },
  },
};

/**
 * Searches the records, so a database that exists in `owners` alone is a 404 until a sync. The
 * result is the stored object itself, which the password route changes in place.
 */
export function recordOf({ records }: DatabaseServer, dbName = '') {
  const record = records.find((each) => each.dbName === dbName);
  if (!record) throw new Refusal(`数据库不存在: ${dbName}`, 404);
  return record;
}

/** The databases, presets and superuser of an engine's containers. A root reset to "fail…" fails in its task. */
export const databaseRoutes =
  (engine: keyof typeof ENGINES): Family =>
  ({ answer, containers, databaseServers, tasks }) => {
    const { containerNames, queryMethod, performanceQuery, bufferKey, defaults } = ENGINES[engine];
    const instance = `/dbmanage/${engine}/:container`;

    /** The server, for a request that acts on it as the superuser. */
    function loggedIn({ params, body }: Call): DatabaseServer {
      const server = databaseServers.get(params.container);
      // Comes before the password check, so a stopped or starting server gives this refusal
      // whatever the password.
      if (databaseServers.stateOf(params.container) !== 'ready') throw new Refusal('数据库服务未就绪');
      // PostgreSQL requests need no password. Its queries use GET, hence the allowance for a
      // missing body.
      if (engine === 'mysql' && body?.password !== server.superuserPassword)
        throw new Refusal('root 密码错误');
      return server;
    }

    answer(`GET /dbmanage/${engine}/discover`, () =>
      good({
        containers: containerNames.map((name) => {
          const exists = containers.has(name);
          // `exists` must come first, because `get` throws for a missing container.
          return { name, exists, running: exists && containers.get(name).running };
        }),
      }),
    );

    // Avoids `loggedIn`, since a stopped server or a wrong password is an answer here and not a
    // refusal.
    answer(`${queryMethod} ${instance}/status`, ({ params, body }) => {
      const state = databaseServers.stateOf(params.container);
      const running = state !== 'stopped';
      if (engine === 'pg') return good({ running, reachable: state === 'ready', pgState: state });
      const isRight = body.password === databaseServers.get(params.container).superuserPassword;
      // A wrong password shows once the server is ready; until then the state stays "stopped" or
      // "starting".
      const authState = state === 'ready' && !isRight ? 'denied' : state;
      return good({ running, authValid: authState === 'ready', authState });
    });

    answer(`GET ${instance}/databases`, ({ params }) => good(databaseServers.get(params.container).records));

    answer(`POST ${instance}/databases`, (call) => {
      const { owners, records } = loggedIn(call);
      const { dbName, userName, userPassword, charset, collate } = { ...defaults, ...call.body };
      // Asks `owners`, so a database that no sync has recorded yet conflicts too.
      if (owners.has(dbName)) throw new Refusal(`数据库已存在: ${dbName}`, 409);
      // The underscore keeps "utf8" from matching "utf8mb4_0900_ai_ci". Sending the charset
      // "latin1" alone is refused, as the default collation stays in place.
      if (engine === 'mysql' && !collate.startsWith(`${charset}_`))
        throw new Refusal(`排序规则 ${collate} 不适用于字符集 ${charset}`, 400);
      owners.set(dbName, userName);
      records.push({ dbName, userName, password: userPassword, needsReset: false, charset, collate });
      return good();
    });

    answer(`DELETE ${instance}/databases/:db`, (call) => {
      const server = loggedIn(call);
      const record = recordOf(server, call.params.db);
      server.owners.delete(record.dbName);
      // Assigned through `server`, because a destructured `records` would leave the stored list
      // unchanged.
      server.records = server.records.filter((each) => each !== record);
      return good();
    });

    answer(`PUT ${instance}/databases/:db/password`, (call) => {
      const record = recordOf(loggedIn(call), call.params.db);
      if (!record.userName) throw new Refusal('该数据库没有关联用户');
      if (engine === 'pg' && record.userName === 'postgres') throw new Refusal('不能在此修改超级用户的密码');
      // Also clears the mark that a sync sets on databases whose password it cannot know.
      Object.assign(record, { password: call.body.newPassword, needsReset: false });
      return good();
    });

    answer(`${queryMethod} ${instance}/sync`, (call) => {
      // With owners a and b and records b and c, a is added, b is kept and c is removed.
      // `recorded` holds the old names, so `removed` can still be worked out after the records are
      // replaced.
      const server = loggedIn(call);
      const recorded = server.records.map(({ dbName }) => dbName);
      const added = [...server.owners.keys()].filter((dbName) => !recorded.includes(dbName));
      const kept = server.records.filter(({ dbName }) => server.owners.has(dbName));
      const imported = added.map((dbName) => {
        return { dbName, userName: server.owners.get(dbName)!, password: '', needsReset: true, ...defaults };
      });
      server.records = [...kept, ...imported];
      return good({
        added,
        kept: kept.map(({ dbName }) => dbName),
        removed: recorded.filter((dbName) => !server.owners.has(dbName)),
      });
    });

    answer(`${queryMethod} ${instance}/${performanceQuery}`, (call) =>
      good({
        presets: MEMORY_PRESETS.map(({ buffer, connections, ...preset }) => ({
          ...preset,
          values: { [bufferKey]: buffer, max_connections: connections },
        })),
        params: [
          { key: bufferKey, unit: 'MB' },
          { key: 'max_connections', unit: '' },
        ],
        currentPresetId: loggedIn(call).presetId,
      }),
    );

    answer(`PUT ${instance}/performance`, (call) => {
      const server = loggedIn(call);
      const preset = MEMORY_PRESETS.find(({ id }) => id === call.body.presetId);
      if (!preset) throw new Refusal('方案不存在', 400);
      // Compared before the assignment below, which would make it false every time. Applying the
      // same preset twice asks for no second restart.
      const isChange = server.presetId !== preset.id;
      server.presetId = preset.id;
      return good({
        presetId: preset.id,
        preset: preset.name,
        ...(engine === 'pg' && { restartRequired: isChange }),
      });
    });

    if (engine === 'pg') {
      answer(`POST ${instance}/reset-postgres`, (call) => {
        loggedIn(call).superuserPassword = call.body.newPassword;
        return good();
      });
      // Ends the PostgreSQL setup here, so that `reset-root` exists for MySQL alone.
      return;
    }

    answer(`POST ${instance}/reset-root`, ({ params, body }) => {
      const server = databaseServers.get(params.container);
      const taskId = tasks.start('mysql-reset-root', {
        name: `重置 ${params.container} 的 root 密码`,
        milliseconds: 1500,
        fails: body.newPassword.startsWith('fail') ? '未能修改 root 密码' : undefined,
        // The comparison needs the old password, so the new one is stored last. A restart renews
        // `startedAt`, which puts the server back to "starting" for its `startMilliseconds`, and
        // it also starts a stopped container.
        done() {
          // Without the old password the agent gets in only by restarting the server.
          if (body.oldPassword !== server.superuserPassword)
            containers.setRunning(containers.get(params.container), true);
          server.superuserPassword = body.newPassword;
        },
      });
      return good({ taskId });
    });
  };
