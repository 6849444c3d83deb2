/*
 * Keeps the web search setting in one JSON file: whether it is on, and which credential it uses.
 * Reading falls back to "off", while saving is strict and rejects what does not fit.
 */
import { readFile } from 'node:fs/promises';
import type { WebSearchConfig } from '@bridge/ai';
import { objectWith } from '../../core/checks';
import { dataPath, writeFileAtomic } from '../../core/files';
import { logged, messageOf } from '../../core/ipc';
import { logger } from '../../core/logger';

const TITLE = '联网搜索设置';
const ALLOWED_FIELDS = ['enabled', 'credentialId'];

const configPath = () => dataPath('web-search-config.json');

/**
 * Stricter than the input check: an id stored as the text "3" does not count, and the setting then
 * reads as off.
 */
const isConfig = (value: Partial<WebSearchConfig> | null): value is WebSearchConfig =>
  typeof value?.enabled === 'boolean' && Number.isInteger(value.credentialId);

/** Never fails: without a setting that can be read, web search is off. */
export async function getWebSearchConfig(): Promise<WebSearchConfig> {
  try {
    const stored = JSON.parse(await readFile(configPath(), 'utf8')) as WebSearchConfig | null;
    if (isConfig(stored)) return stored;
  } catch (error) {
    // A file that does not exist yet is the normal state before the first save, so it is not
    // logged.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      logger.error(TITLE, `读取失败: ${messageOf(error)}`);
  }
  return { enabled: false, credentialId: 0 };
}

function validateInput(value: unknown = {}): Pick<WebSearchConfig, 'enabled' | 'credentialId'> {
  const { enabled, credentialId } = objectWith(value, ALLOWED_FIELDS);
  if (typeof enabled !== 'boolean') throw new Error('enabled 必须是布尔值');
  // The text '3' becomes 3. A blank text stays as it is and is refused below; `Number('  ')` would
  // be 0 and pass as an id.
  const id = typeof credentialId === 'string' && credentialId.trim() ? Number(credentialId) : credentialId;
  if (!Number.isSafeInteger(id) || (id as number) < 0) throw new Error('credentialId 必须是非负整数');
  return { enabled, credentialId: id as number };
}

/** Holds from the next turn on. */
export const setWebSearchConfig = logged(TITLE, '保存失败: ', async (value: unknown) => {
  const { enabled, credentialId } = validateInput(value);
  // Built anew from the checked values, so the file and the reply hold the same three members.
  const config: WebSearchConfig = { enabled, credentialId, updatedAt: new Date().toISOString() };
  await writeFileAtomic(configPath(), JSON.stringify(config, null, 2));
  logger.info(TITLE, `已保存: enabled=${enabled} credentialId=${credentialId}`);
  return config;
});
