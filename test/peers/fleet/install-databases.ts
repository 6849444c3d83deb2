import { randomUUID } from 'node:crypto';
import type { Page } from 'playwright-core';
import type { FleetPeer } from './peer';

/** Gives a node MySQL 8, PostgreSQL and Redis as the app store leaves them. Returns the superusers' password. */
export async function installDatabases(page: Page, nodeId: number, node: FleetPeer): Promise<string> {
  const password = randomUUID();
  const servers = [
    ['mysql8', 'mysql:8.4.11', '3306', [`MYSQL_ROOT_PASSWORD=${password}`]],
    ['pg18', 'postgres:18.6', '5432', [`POSTGRES_PASSWORD=${password}`]],
    ['redis', 'redis:8.8.2', '6379', []],
  ] as const;
  for (const [name, image, port, env] of servers) {
    const ports = { [`${port}/tcp`]: [{ hostIp: '127.0.0.1', hostPort: port }] };
    const labels = { 'managed-by': 'kvr', 'appstore-id': name };
    const container = node.containers.run({ name, image, ports, env: [...env], labels });
    // Long enough ago for its server to be up.
    container.startedAt -= 2 * 3_600_000;
  }
  await page.evaluate(
    (stored) => api.serviceCredUpsert({ ...stored, serviceType: 'mysql', containerName: 'mysql8' }),
    { nodeId, password },
  );
  return password;
}

/** Gives the servers of `installDatabases` databases in use, and one each for "同步" to find. */
export function addSampleDatabases(node: FleetPeer): void {
  const add = (container: string, dbName: string, charset: string, collate: string) => {
    const { owners, records } = node.databaseServers.get(container);
    owners.set(dbName, dbName);
    const password = randomUUID().slice(-12);
    records.push({ dbName, userName: dbName, password, needsReset: false, charset, collate });
  };
  add('mysql8', 'blog', 'utf8mb4', 'utf8mb4_0900_ai_ci');
  add('mysql8', 'shop', 'utf8mb4', 'utf8mb4_unicode_ci');
  add('pg18', 'orders', 'UTF8', 'en_US.utf8');
  node.databaseServers.get('mysql8').owners.set('old_shop', 'old_shop');
  node.databaseServers.get('pg18').owners.set('analytics', 'postgres');
}
