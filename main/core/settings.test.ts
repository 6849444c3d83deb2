/*
 * Checks which settings files are accepted and how a bad one stops the start. The settings module
 * reads its file while it is being imported, so each case writes the file first and then imports a
 * fresh copy. The environment variable is set once, to a path whose content changes from case to
 * case.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'kivoran-settings-'));
const file = join(folder, 'settings.json');
vi.stubEnv('KIVORAN_SETTINGS', file);
// Without this, a later import would return the cached module with the settings of an earlier
// case.
beforeEach(() => vi.resetModules());
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Leaves no file at all when `content` is undefined, which is the case of a missing settings file.
 */
function read(content?: string) {
  rmSync(file, { force: true });
  if (content !== undefined) writeFileSync(file, content);
  return import('./settings');
}

test('an installation says only what differs', async () => {
  const { requiredSetting, settings } = await read(
    '\uFEFF{ "installScriptOrigin": "https://scripts.example:8443" }',
  );
  expect(requiredSetting('installScriptOrigin')).toBe('https://scripts.example:8443');
  expect(settings.zhipuSearchUrl).toMatch(/^https:/);
  expect(() => requiredSetting('versionServiceOrigin')).toThrow('尚未设置 versionServiceOrigin');
});

test.each(['caddy', 'my-team/web_server', 'images.example:5000/team/caddy', '[fd00::1]:5000/caddy'])(
  'takes the image name %s',
  async (caddyImageName) => {
    expect((await read(JSON.stringify({ caddyImageName }))).settings.caddyImageName).toBe(caddyImageName);
  },
);

/**
 * One setting each, because the test below takes the first key as the text that the message must
 * contain. `constructor` is there since a plain lookup would find it on the prototype, and
 * `$(reboot)` since the address is valid https but its origin ends up in shell commands.
 */
const WRONG_SETTINGS: object[] = [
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
  { constructor: 'https://a.example' },
];

test.each<[string | undefined, string]>([
  [undefined, '不存在'],
  ['{ "websiteUrl": ', '不是有效的 JSON'],
  ['null', '不是一个 JSON 对象'],
  ...WRONG_SETTINGS.map((given): [string, string] => [JSON.stringify(given), Object.keys(given)[0]!]),
])('%s ends the start with one sentence', async (content, reason) => {
  const printed = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => printed.mockRestore());
  // The runner turns an exit into this error.
  await expect(read(content)).rejects.toThrow('process.exit unexpectedly called with "1"');
  // Exactly one call with one argument: the operator gets a single sentence and no stack.
  expect(printed.mock.calls).toEqual([[expect.stringContaining(reason)]]);
  expect(printed.mock.calls[0]![0]).toContain(file);
});
