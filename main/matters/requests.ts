import { createHash } from 'node:crypto';
import { readFile, rename } from 'node:fs/promises';
import { matters, MATTER_LIMITS, type MatterItem, type MattersSaveReply } from '@bridge/matters';
import { membersOf, textField } from '../core/checks';
import { dataPath, writeFileAtomic } from '../core/files';
import { inTurn } from '../core/in-turn';
import { handle, textOf } from '../core/ipc';
import { logger } from '../core/logger';

const storePath = () => dataPath('matters', 'matters.json');

/** A refusal says what it is the way the file system does. */
const refusal = (code: string, message: string) => Object.assign(new Error(message), { code });

const etagOf = (list: unknown[]) => createHash('sha256').update(JSON.stringify(list)).digest('hex');

const writeJson = (list: unknown[]) => writeFileAtomic(storePath(), JSON.stringify(list));

async function readJson(): Promise<MatterItem[]> {
  let text: string;
  try {
    text = await readFile(storePath(), 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    await writeJson([]);
    return [];
  }
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    // A slip in an edit by hand must not cost the whole list.
    const aside = `${storePath()}.damaged-${Date.now()}`;
    await rename(storePath(), aside);
    logger.warning('备忘录', `待办文件无法解析，已另存为 ${aside}`);
    await writeJson([]);
    return [];
  }
}

const isValidTime = (time: unknown) =>
  typeof time === 'string' ? !Number.isNaN(Date.parse(time)) : Number.isFinite(time);

function validateItem(item: unknown): boolean {
  const { title, content, time, isUrgent } = membersOf(item);
  const titleLength = textField(title).length;
  return (
    titleLength > 0 &&
    titleLength <= MATTER_LIMITS.title &&
    textField(content).length <= MATTER_LIMITS.content &&
    isValidTime(time) &&
    typeof isUrgent === 'boolean'
  );
}

async function saveJson(data: unknown, etag: unknown): Promise<string> {
  if (!Array.isArray(data)) throw refusal('EINVAL', '数据必须为数组');
  if (data.length > MATTER_LIMITS.items)
    throw refusal('LIMIT_EXCEEDED', `最多只能有${MATTER_LIMITS.items}条待办事项`);
  if (!data.every(validateItem)) throw refusal('EINVAL', '字段不合法或长度超限');
  if (etag && etag !== etagOf(await readJson())) throw refusal('ETAG_MISMATCH', '内容已变更');
  await writeJson(data);
  return etagOf(data);
}

/** One after the other, so that two saves never compare themselves with the same version. */
const oneAtATime = inTurn();

async function save(body: unknown): Promise<MattersSaveReply> {
  const { data, etag } = membersOf(body);
  try {
    return { success: true, etag: await oneAtATime(() => saveJson(data, etag)) };
  } catch (error) {
    const message = textOf(error, '保存失败');
    logger.error('备忘录', `保存失败: ${message}`);
    return { success: false, code: (error as NodeJS.ErrnoException).code ?? 'UNKNOWN', message };
  }
}

async function list() {
  const data = await oneAtATime(readJson);
  return { success: true as const, data, etag: etagOf(data) };
}

export function registerMattersIpc(): void {
  handle(matters.mattersList, list);
  handle(matters.mattersSave, save);
}
