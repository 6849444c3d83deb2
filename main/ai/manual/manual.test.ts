import { expect, test, vi } from 'vitest';
import { executeTool } from '../tools/execute';
import { featureDocsDirectory, skillsDirectory } from './directory';

vi.mock('electron', () => import('../../../test/electron-stub'));

const context = { webSearch: null, signal: new AbortController().signal };
const ask = (name: string, args = '') => executeTool({ name, arguments: args }, context);

test.each([
  ['get_feature_docs', 'docId', featureDocsDirectory, '1. [cloud] 云端资源 | 关键词：凭证、DNS、'],
  ['get_skill', 'skillId', skillsDirectory, '3. [ai-skill-multi-node-probe] '],
])('%s lists its texts and gives each whole', async (tool, field, directory, line) => {
  const listing = await ask(tool);
  expect(listing.success).toBe(true);
  expect(listing.result).toContain(line);
  for (const { id, title } of directory) {
    const { success, result } = await ask(tool, JSON.stringify({ [field]: id }));
    expect(success).toBe(true);
    const [heading, text] = result.split('\n\n');
    expect(heading).toBe(`# ${title.replace(/（Caddy.*/, '')}`);
    expect(text).toBeTruthy();
  }

  const list = listing.result.split('\n\n')[1];
  const missing = await ask(tool, JSON.stringify({ [field]: 'Cloud' }));
  expect(missing.success).toBe(false);
  expect(missing.result).toMatch(/^错误：(文档|技巧) "Cloud" 不存在。\n\n现有/);
  expect(missing.result).toContain(list);
});

test('arguments that are no JSON are told to the model', async () => {
  const { success, result } = await ask('get_skill', '{"skillId"');
  expect([success, result]).toEqual([false, expect.stringMatching(/^工具执行失败: /)]);
});
