import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import initSqlJs, { type Database as Engine, type SqlJsStatic, type SqlValue } from 'sql.js';
import { dataPath, holdsExactly, retryWhileHeld, writeFileAtomicSync } from './files';
import { logger } from './logger';
import { reasonOf, translated } from './reason';

export type { Engine, SqlValue };
export type Row = Record<string, SqlValue>;

const TABLES = {
  nodes: {
    id: 'INTEGER PRIMARY KEY',
    remark: "TEXT DEFAULT ''",
    type: 'TEXT NOT NULL',
    address: 'TEXT NOT NULL',
    updatedAt: "TEXT DEFAULT ''",
    version: "TEXT DEFAULT ''",
  },
  credentials: {
    id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
    name: 'TEXT NOT NULL',
    type: 'TEXT NOT NULL',
    config: "TEXT DEFAULT '{}'",
    enabled: 'INTEGER DEFAULT 1',
    createdAt: 'TEXT NOT NULL',
    updatedAt: 'TEXT NOT NULL',
  },
  certificates: {
    id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
    name: 'TEXT NOT NULL UNIQUE',
    pem: 'TEXT NOT NULL',
    key: 'TEXT NOT NULL',
    domains: "TEXT DEFAULT '[]'",
    expiresAt: 'TEXT NOT NULL',
    issuer: "TEXT DEFAULT ''",
    createdAt: 'TEXT NOT NULL',
    updatedAt: 'TEXT NOT NULL',
  },
  service_credentials: {
    id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
    nodeId: 'INTEGER NOT NULL',
    serviceType: 'TEXT NOT NULL',
    containerName: 'TEXT NOT NULL',
    password: "TEXT DEFAULT ''",
    createdAt: 'TEXT NOT NULL',
    updatedAt: 'TEXT NOT NULL',
  },
  config: { key: 'TEXT PRIMARY KEY', value: 'TEXT' },
};
export type Table = keyof typeof TABLES;

const CHANGED_BY_OTHERS =
  '数据库文件已被其他程序改动（例如恢复了备份），为免覆盖而没有保存。请退出程序，再重新打开';

/** Every durable record, held in memory and written whole after each change. */
export class Database {
  db: Engine | null = null;
  dbPath = '';
  _initialized = false;
  /** Grows with every change: what was read at another revision may be out of date. */
  revision = 0;
  private sql: SqlJsStatic | null = null;
  private whyClosed = '数据库未打开';
  /** The records as they were opened or last written, to go back to when a write fails. */
  private saved: Uint8Array | null = null;
  /** What the file held when it was last read or written. */
  private inFile: Uint8Array | undefined;

  async init(): Promise<void> {
    if (this._initialized) return;
    this.dbPath = dataPath('kvr.db');
    mkdirSync(dirname(this.dbPath), { recursive: true });
    this.removeStaleTemporaryFiles();
    this.sql = await initSqlJs();
    await this.open(this.sql);
    this._persist();
    this._initialized = true;
  }

  private async open({ Database: Engine }: SqlJsStatic): Promise<void> {
    try {
      const image = await retryWhileHeld(() => this.readFile());
      // It would pass for a new database, but none was ever written so.
      if (image?.length === 0) throw new Error('文件是空的');
      this.db = new Engine(image);
      this._ensureTables();
      // Damage that showed only later would have been written back by then.
      for (const table of Object.keys(TABLES) as Table[]) this.findAll(table);
      this.saved = this.db.export();
      this.inFile = image;
    } catch (error) {
      this.db?.close();
      this.db = null;
      this.whyClosed = `数据库 ${this.dbPath} 无法读取：${reasonOf(error)}。程序没有改动该文件`;
      throw new Error(this.whyClosed, { cause: error });
    }
  }

  /** Undefined where there is no file yet. */
  private readFile(): Uint8Array | undefined {
    try {
      // The engine would go on to write into a Buffer.
      return new Uint8Array(readFileSync(this.dbPath));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
      throw error;
    }
  }

  _ensureTables(): void {
    for (const [table, columns] of Object.entries(TABLES)) {
      const definitions = Object.entries(columns).map(([name, definition]) => `${name} ${definition}`);
      this.engine().run(`CREATE TABLE IF NOT EXISTS ${table} (${definitions.join(', ')})`);
    }
  }

  _persist(): void {
    this.revision++;
    const image = this.engine().export();
    writeFileAtomicSync(this.dbPath, image, () => this.checkFile());
    this.saved = this.inFile = image;
  }

  /** Fails where somebody else has written the file since. */
  private checkFile(): void {
    if (existsSync(this.dbPath) && !(this.inFile && holdsExactly(this.dbPath, this.inFile)))
      throw new Error(CHANGED_BY_OTHERS);
  }

  /** A change that cannot be written is taken back: whoever is told of the failure may try again. */
  private save({ erase = false } = {}): void {
    try {
      // Until then the old values can still be read in the file's free pages.
      if (erase) this.engine().run('VACUUM');
      this._persist();
    } catch (error) {
      this.engine().close();
      this.db = new this.sql!.Database(this.saved);
      throw translated(error);
    }
  }

  insert(table: Table, data: Row): void {
    this.insertRow(table, data);
    this.save();
  }

  batchInsert(table: Table, rows: Row[]): void {
    if (rows.length) this.runBatch(() => rows.forEach((row) => this.insertRow(table, row)));
  }

  update(table: Table, id: SqlValue, data: Row): void {
    const columns = Object.keys(data).map((column) => `${column} = ?`);
    this.run(`UPDATE ${table} SET ${columns.join(', ')} WHERE id = ?`, [...Object.values(data), id]);
  }

  delete(table: Table, id: SqlValue): void {
    this.run(`DELETE FROM ${table} WHERE id = ?`, [id]);
  }

  findById<T = Row>(table: Table, id: SqlValue): T | null {
    return this._select<T>(`SELECT * FROM ${table} WHERE id = ?`, [id])[0] ?? null;
  }

  findAll<T = Row>(table: Table): T[] {
    return this._select<T>(`SELECT * FROM ${table}`);
  }

  query<T = Row>(statement: string, parameters?: SqlValue[]): T[] {
    return this._select<T>(statement, parameters);
  }

  run(statement: string, parameters?: SqlValue[]): void {
    this.engine().run(statement, parameters);
    this.save();
  }

  /**
   * All or nothing, in memory and on disk.
   * `erase` leaves nothing in the file of what the batch replaced or deleted.
   */
  runBatch(work: (engine: Engine) => void, { erase = false } = {}): void {
    const engine = this.engine();
    // The engine's file lies in memory: swapping pages and a journal beside it would only cost time.
    engine.run('PRAGMA cache_size = -64000; PRAGMA journal_mode = MEMORY');
    engine.run('BEGIN TRANSACTION');
    try {
      work(engine);
      engine.run('COMMIT');
    } catch (error) {
      engine.run('ROLLBACK');
      throw error;
    }
    this.save({ erase });
  }

  getConfig(key: string): string | null {
    return (
      this._select<{ value: string | null }>('SELECT value FROM config WHERE key = ?', [key])[0]?.value ??
      null
    );
  }

  setConfig(key: string, value: string): void {
    this.run('INSERT OR REPLACE INTO config (key, value) VALUES (?, ?)', [key, value]);
  }

  _select<T = Row>(statement: string, parameters: SqlValue[] = []): T[] {
    const [result] = this.engine().exec(statement, parameters);
    if (!result) return [];
    return result.values.map(
      (values) => Object.fromEntries(result.columns.map((column, index) => [column, values[index]])) as T,
    );
  }

  close(): void {
    if (!this.db) return;
    try {
      // A file that never opened as a database is not ours to write.
      if (this._initialized) this._persist();
    } catch (error) {
      logger.error('数据库', `退出时持久化失败: ${(error as Error).message}`);
    }
    this.db.close();
    this.db = null;
    this._initialized = false;
  }

  private engine(): Engine {
    if (!this.db) throw new Error(this.whyClosed);
    return this.db;
  }

  private insertRow(table: Table, row: Row): void {
    const columns = Object.keys(row);
    this.engine().run(
      `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
      Object.values(row),
    );
  }

  private removeStaleTemporaryFiles(): void {
    try {
      for (const name of readdirSync(dataPath()))
        if (/^kvr\.db\.\d+\.tmp$/.test(name)) rmSync(dataPath(name));
    } catch {
      // A leftover does no harm.
    }
  }
}

export const database = new Database();
