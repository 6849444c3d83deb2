import type { Containers, PeerContainer } from './container-engine';

export interface DatabaseRecord {
  dbName: string;
  userName: string;
  password: string;
  needsReset: boolean;
  charset: string;
  collate: string;
}

/** What a MySQL or PostgreSQL container keeps across restarts. */
export interface DatabaseServer {
  superuserPassword: string;
  /** How long after a start the server accepts no connections. */
  startMilliseconds: number;
  /** The user of each database that the server really holds. One that is added here comes in with a sync. */
  owners: Map<string, string>;
  /** The agent's own records. */
  records: DatabaseRecord[];
  presetId: string;
}

const PASSWORD_VARIABLE = /^(?:MYSQL_ROOT|POSTGRES)_PASSWORD=/;

/** The servers inside a node's containers. Each is set up, from its container's variables, when it is first asked for. */
export function keepDatabaseServers(containers: Containers) {
  const servers = new Map<string, DatabaseServer>();

  const setUp = ({ settings }: PeerContainer): DatabaseServer => ({
    superuserPassword:
      settings.env.find((variable) => PASSWORD_VARIABLE.test(variable))?.replace(PASSWORD_VARIABLE, '') ?? '',
    startMilliseconds: 8000,
    owners: new Map(),
    records: [],
    presetId: '',
  });

  /** Refuses the request when there is no such container. */
  function get(name = ''): DatabaseServer {
    const container = containers.get(name);
    if (!servers.has(name)) servers.set(name, setUp(container));
    return servers.get(name)!;
  }

  function stateOf(name = ''): 'stopped' | 'starting' | 'ready' {
    const { running, startedAt } = containers.get(name);
    if (!running) return 'stopped';
    return performance.now() - startedAt < get(name).startMilliseconds ? 'starting' : 'ready';
  }

  return { get, stateOf };
}
export type DatabaseServers = ReturnType<typeof keepDatabaseServers>;
