/*
 * Runs detectMode with the entrypoint of each kind that has modes, and compares which kinds arrive
 * at the expected mode.
 */
import { expect, test } from 'vitest';
import { ENV_KINDS } from './kinds';
import { detectMode } from './modes';

/**
 * In the order of ENV_KINDS, because the ids are compared by position.
 */
const ALL = ['nodejs', 'bun', 'python', 'go', 'java'];

test.each([
  [' tail -f /dev/null\n', 'pending', ALL],
  ['sh /kvr/entrypoint.sh', 'managed', ALL],
  ['docker-entrypoint.sh tail -f /dev/null', 'pending', ['nodejs', 'python']],
  ['/usr/local/bin/docker-entrypoint.sh sh /kvr/entrypoint.sh', 'managed', ['bun']],
  ['/__cacert_entrypoint.sh tail -f /dev/null', 'pending', ['java']],
  ['docker-entrypoint.sh  tail -f /dev/null', 'custom', ALL],
  ['sh /kvr/entrypoint.sh --debug', 'custom', ALL],
  [undefined, 'custom', ALL],
])('%j is %s for %j', (command, mode, kinds) => {
  // Go's empty modes object is truthy, so Go takes part without an entrypoint.
  const fitting = ENV_KINDS.filter(({ modes }) => modes && detectMode(command, modes.entrypoint) === mode);
  expect(fitting.map(({ id }) => id)).toEqual(kinds);
});
