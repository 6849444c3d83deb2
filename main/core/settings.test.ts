import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'kivoran-settings-'));
const file = join(folder, 'settings.json');
vi.stubEnv('KIVORAN_SETTINGS', file);
beforeEach(() => vi.resetModules());
afterAll(() => rmSync(folder, { recursive: true }));

function read(given: unknown) {
  writeFileSync(file, JSON.stringify(given));
  return import('./settings');
}

test('an installation says only what differs', async () => {
  const { requiredSetting, settings } = await read({ installScriptOrigin: 'https://scripts.example:8443' });
  expect(requiredSetting('installScriptOrigin')).toBe('https://scripts.example:8443');
  expect(settings.zhipuSearchUrl).toMatch(/^https:/);
  expect(() => requiredSetting('versionServiceOrigin')).toThrow('尚未设置 versionServiceOrigin');
});

test.each([
  { versionServiceOrigin: 'http://versions.example' },
  { websiteUrl: 'javascript:alert(1)' },
  { noSuchSetting: 'https://a.example' },
  { installScriptOrigin: 'https://a.example/$(reboot)' },
])('refuses %o', async (given) => {
  await expect(read(given)).rejects.toThrow(Object.keys(given)[0]);
});
