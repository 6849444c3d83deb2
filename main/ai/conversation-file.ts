/*
 * Saves a conversation to a JSON file that the operator picks, and reads one back. The text passes
 * through without being parsed, and a cancelled dialog is no error: it answers false or null.
 */
import { readFile, stat, writeFile } from 'node:fs/promises';
import type { WebContents } from 'electron';
import { showOpenDialog, showSaveDialog } from '../window/file-dialogs';

/** Characters, for both ways: what was exported can be imported. */
const MAX_MESSAGES_SIZE = 10 * 1024 * 1024;
/**
 * UTF-8 needs at most 3 bytes for a UTF-16 unit, so a larger file is sure to exceed the limit in
 * characters.
 */
const MAX_BYTES = 3 * MAX_MESSAGES_SIZE;
const filters = [{ name: 'JSON 文件', extensions: ['json'] }];

/** Answers whether the operator chose a file to save to. */
export async function exportMessages(page: WebContents, conversation: unknown): Promise<boolean> {
  if (typeof conversation !== 'string' || !conversation) throw new Error('导出内容为空');
  if (conversation.length > MAX_MESSAGES_SIZE) throw new Error('导出内容超过限制（最大 10MB）');
  const { filePath } = await showSaveDialog(page, {
    title: '导出对话记录',
    defaultPath: `ai-chat-${Date.now()}.json`,
    filters,
  });
  if (!filePath) return false;
  await writeFile(filePath, conversation);
  return true;
}

export async function importMessages(page: WebContents): Promise<string | null> {
  const { filePaths } = await showOpenDialog(page, {
    title: '导入对话记录',
    properties: ['openFile'],
    filters,
  });
  const [path] = filePaths;
  if (!path) return null;
  // The size is asked first, so that a huge file is not read. 20 MiB of ASCII pass here and fail
  // the length test below.
  const conversation = (await stat(path)).size > MAX_BYTES ? null : await readFile(path, 'utf8');
  if (conversation === null || conversation.length > MAX_MESSAGES_SIZE)
    throw new Error('导入文件超过限制（最大 10MB）');
  return conversation;
}
