import { database, type Engine } from '../database';
import { dec, enc } from './secrets';

export type Report = (progress: number, message: string) => void;

/** Every secret of the database. Nothing else is ever sealed. */
const COLUMNS = [
  { table: 'credentials', column: 'config', label: '凭证' },
  { table: 'certificates', column: 'key', label: '证书' },
  { table: 'service_credentials', column: 'password', label: '服务凭据' },
] as const;
export const CA_KEYS = ['ca:key', 'ca:cert'];
export const SYNC_SECRET_KEYS = ['sync:keypair', 'sync:synccert', 'sync:replica'];

/** What counts as one step for the operator. */
interface Item {
  secrets: { stored: string; replace: (converted: string) => void }[];
  message: (count: string) => string;
}

const rowsOf = (engine: Engine, verb: string): Item[] =>
  COLUMNS.flatMap(({ table, column, label }) =>
    database
      .query<{ id: number; stored: string | null }>(
        `SELECT id, ${column} AS stored FROM ${table} ORDER BY id`,
      )
      .map(({ id, stored }) => ({
        secrets: stored
          ? [
              {
                stored,
                replace: (converted) =>
                  engine.run(`UPDATE ${table} SET ${column} = ? WHERE id = ?`, [converted, id]),
              },
            ]
          : [],
        message: (count) => `正在${verb}${label} (${count})`,
      })),
  );

function recordOf(engine: Engine, keys: string[], message: string): Item {
  const secrets = keys.flatMap((key) => {
    const stored = database.getConfig(key);
    const replace = (converted: string) =>
      engine.run('UPDATE config SET value = ? WHERE key = ?', [converted, key]);
    return stored ? [{ stored, replace }] : [];
  });
  return { secrets, message: () => message };
}

function convertAll(
  engine: Engine,
  verb: '加密' | '解密',
  convert: (stored: string) => string | null,
  report: Report,
): void {
  const records = [
    recordOf(engine, CA_KEYS, `CA 证书${verb}完成`),
    ...SYNC_SECRET_KEYS.map((key) => recordOf(engine, [key], `协同机密${verb}完成`)),
  ];
  const items = [...rowsOf(engine, verb), ...records.filter(({ secrets }) => secrets.length)];
  items.forEach(({ secrets, message }, index) => {
    for (const { stored, replace } of secrets) {
      const converted = convert(stored);
      if (converted !== null) replace(converted);
    }
    const done = index + 1;
    report(Math.round((done * 100) / items.length), message(`${done}/${items.length}`));
  });
}

/** Both belong into a batch, together with the change of the keys that they need. */
export const encryptAllData = (engine: Engine, report: Report) => convertAll(engine, '加密', enc, report);

/** What does not open stays as it is. */
export const decryptAllData = (engine: Engine, report: Report) => convertAll(engine, '解密', dec, report);
