import { setImmediate as nextTurn } from 'node:timers/promises';
import { database, type Engine, type SqlValue } from '../core/database';
import { dec, enc, sealText } from '../secrets/secrets';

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
  /** Takes the new form of a secret and the place where it lies. */
  update: string;
  secrets: { stored: string; place: SqlValue }[];
  message: (count: string) => string;
}

const rowsOf = (verb: string): Item[] =>
  COLUMNS.flatMap(({ table, column, label }) => {
    const rows = database.query<{ id: number; stored: string | null }>(
      `SELECT id, ${column} AS stored FROM ${table} ORDER BY id`,
    );
    const update = `UPDATE ${table} SET ${column} = CAST(? AS TEXT) WHERE id = ?`;
    return rows.map(({ id, stored }) => ({
      update,
      secrets: stored ? [{ stored, place: id }] : [],
      message: (count) => `正在${verb}${label} (${count})`,
    }));
  });

const recordOf = (keys: string[], message: string): Item => ({
  update: 'UPDATE config SET value = CAST(? AS TEXT) WHERE key = ?',
  secrets: keys.flatMap((key) => {
    const stored = database.getConfig(key);
    return stored ? [{ stored, place: key }] : [];
  }),
  message: () => message,
});

function itemsOf(verb: '加密' | '解密'): Item[] {
  const records = [
    recordOf(CA_KEYS, `CA 证书${verb}完成`),
    ...SYNC_SECRET_KEYS.map((key) => recordOf([key], `协同机密${verb}完成`)),
  ];
  return [...rowsOf(verb), ...records.filter(({ secrets }) => secrets.length)];
}

function convertAll(
  engine: Engine,
  items: Item[],
  convert: (stored: string) => string | null,
  report: Report,
): void {
  // Preparing a statement takes longer than running it.
  const updates = new Map(
    [...new Set(items.map(({ update }) => update))].map((update) => [update, engine.prepare(update)]),
  );
  try {
    items.forEach(({ update, secrets, message }, index) => {
      for (const { stored, place } of secrets) {
        const converted = convert(stored);
        // The engine takes bytes at once, a text letter by letter.
        if (converted !== null) updates.get(update)!.run([Buffer.from(converted), place]);
      }
      const done = index + 1;
      report(Math.round((done * 100) / items.length), message(`${done}/${items.length}`));
    });
  } finally {
    updates.forEach((update) => update.free());
  }
}

/**
 * Seals what is stored, with pauses for everything else, so that the batch only has to write it.
 * What is stored in the meantime the batch seals itself.
 */
export async function sealAhead(masterKey: Buffer): Promise<(secret: string) => string> {
  const sealed = new Map<string, string[]>();
  for (const { stored } of itemsOf('加密').flatMap(({ secrets }) => secrets)) {
    const forms = sealed.get(stored) ?? [];
    forms.push(sealText(stored, masterKey));
    sealed.set(stored, forms);
    await nextTurn();
  }
  return (secret) => sealed.get(secret)?.pop() ?? enc(secret);
}

/** Both belong into a batch, together with the change of the keys that they need. */
export const encryptAllData = (engine: Engine, seal: (secret: string) => string, report: Report) =>
  convertAll(engine, itemsOf('加密'), seal, report);

/** What does not open stays as it is. */
export const decryptAllData = (engine: Engine, report: Report) =>
  convertAll(engine, itemsOf('解密'), dec, report);
