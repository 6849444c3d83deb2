/*
 * Checks that an operator's text survives a real shell as one value, and which command lines ask
 * for confirmation. The quoting cases run in bash itself, so expected words are proved by what the
 * shell reads back. The command cases share one mocked settings object, which the last test
 * changes.
 */
import { execFileSync } from 'node:child_process';
import { homedir } from 'node:os';
import { expect, test, vi } from 'vitest';
import { removalCommands, scriptCommand, shellWord } from './command';

/**
 * Hoisted because vi.mock is lifted above the imports, and its factory needs this object by then.
 */
const settings = vi.hoisted(() => ({ installScriptOrigin: 'https://scripts.example' }));
vi.mock('@/lib/links', () => ({ settings }));

test.each([
  ['/opt/kvr', '/opt/kvr', '/opt/kvr'],
  ['', '', ''],
  ['/opt/my dir; id', "'/opt/my dir; id'", '/opt/my dir; id'],
  ["/opt/it's $(id)", "'/opt/it'\\''s $(id)'", "/opt/it's $(id)"],
  ['~/kvr', '~/kvr', `${homedir()}/kvr`],
  ['~/我的 kvr', "~/'我的 kvr'", `${homedir()}/我的 kvr`],
])('a shell reads %j as one value', (typed, word, read) => {
  expect(shellWord(typed)).toBe(word);
  // The word goes in unquoted, so a missing quote would split the value or run its $(id).
  const command = `INSTALL_DIR=${word} bash -c 'printf %s "$INSTALL_DIR"'`;
  expect(execFileSync('bash', ['--norc', '-c', command], { encoding: 'utf8' })).toBe(read);
});

test('only a copied removal may ask, and does unless told not to', () => {
  const asks = (isSilent: boolean) => {
    const { command, sshCommand } = removalCommands('/v3/l2/uninstall.sh', isSilent);
    return [command, sshCommand].map((line) => !line.startsWith('SILENT=y bash '));
  };
  expect([asks(false), asks(true)]).toEqual([
    [true, false],
    [false, false],
  ]);
});

test('a command names what is set, and there is none without a script host', () => {
  const command = () => scriptCommand('/v3/node/uninstall.sh', { SILENT: 'y', INSTALL_DIR: undefined });
  expect(command()).toBe(
    "SILENT=y bash <(curl -sSL -f --proto '=https' https://scripts.example/v3/node/uninstall.sh || echo exit 1)",
  );
  // scriptCommand reads the origin at each call, so this takes effect at once; a test added below
  // would start without a host.
  settings.installScriptOrigin = '';
  expect(command()).toBe('');
});
