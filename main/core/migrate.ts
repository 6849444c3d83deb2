import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { database, type Row } from './database';
import { dataPath } from './files';
import { parseJson } from './json';
import { logger } from './logger';

const marker = () => dataPath('.migrated');

export const isMigrated = () => existsSync(marker());

function markMigrated(): void {
  mkdirSync(dataPath(), { recursive: true });
  writeFileSync(marker(), '');
}

/** The node list of earlier versions, or null when there is none. A list that cannot be read now is not given up. */
function readOldNodes(): unknown[] | null {
  let text: string;
  try {
    text = readFileSync(dataPath('node', 'nodes.json'), 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
  const nodes = parseJson(text);
  return Array.isArray(nodes) && nodes.length ? nodes : null;
}

const textOr = (value: unknown) => (typeof value === 'string' ? value : '');

const convertNodes = (nodes: unknown[]): Row[] =>
  (nodes as Record<string, unknown>[]).map(({ id, remark, type, address, updatedAt }) => ({
    id: typeof id === 'number' ? id : 0,
    remark: textOr(remark),
    type: textOr(type),
    address: textOr(address),
    updatedAt: textOr(updatedAt),
    version: '2.0.0',
  }));

/** Carries the node list of earlier versions into the database, once. */
export const migrate = {
  run(): void {
    if (isMigrated()) return;
    const nodes = readOldNodes();
    if (nodes) {
      database.batchInsert('nodes', convertNodes(nodes));
      logger.info('数据迁移', `成功迁移 ${nodes.length} 条节点数据`);
    } else {
      logger.info('数据迁移', '未发现旧版数据，跳过迁移');
    }
    markMigrated();
  },
};
