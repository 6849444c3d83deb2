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

test.each(['caddy', 'my-team/web_server', 'images.example:5000/team/caddy', '[fd00::1]:5000/caddy'])(
  'takes the image name %s',
  async (caddyImageName) => {
    expect((await read({ caddyImageName })).settings.caddyImageName).toBe(caddyImageName);
  },
);

test.each([
  { versionServiceOrigin: 'http://versions.example' },
  { websiteUrl: 'javascript:alert(1)' },
  { noSuchSetting: 'https://a.example' },
  { installScriptOrigin: 'https://a.example/$(reboot)' },
  { websiteUrl: 'team/caddy' },
  { caddyImageName: 'https://images.example/caddy' },
  { caddyImageName: 'team/caddy:v2' },
  { caddyImageName: 'team/Caddy' },
  { monitorImageName: 'team/monitor@sha256:0a1b' },
  { monitorImageName: '' },
])('refuses %o', async (given) => {
  await expect(read(given)).rejects.toThrow(Object.keys(given)[0]);
});
