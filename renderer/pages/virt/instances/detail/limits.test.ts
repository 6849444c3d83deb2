/*
 * Checks the way from an instance's limits to a saved change: how a limit enters its form field,
 * what changeOf then sends, and what problemOf refuses. In each table the expected result stands
 * last in the row.
 */
import { expect, test } from 'vitest';
import type { ConfigChange } from './api';
import { changeOf, formOf, mebibytesOf, problemOf, type ConfigForm } from './limits';
import type { VirtInstanceDetail } from './types';

// 1GB is 1000^3 bytes, which divided by 2^20 gives 953.67 and rounds to 954; a number without a
// unit is in bytes. 50% does not match the pattern at all, while 64MiB parses but falls outside
// the range of MEMORY_FIELD.
test.each([
  ['2048MiB', 2048],
  ['2GiB', 2048],
  ['1GB', 954],
  ['536870912', 512],
  ['', null],
  ['50%', undefined],
  ['64MiB', undefined],
])('the memory limit "%s" enters its field as %s', (limit_memory, amount) => {
  expect(mebibytesOf({ limit_memory })).toBe(amount);
});

// After its title, a row holds the detail when the edit began, what is typed over its form, what a
// reload brought, and the expected change. In the first row the CPU set 0-3 shows as null in the
// form; since it was null from the start, no limit is sent and the set survives.
test.each<[string, VirtInstanceDetail, Partial<ConfigForm>, VirtInstanceDetail, ConfigChange]>([
  [
    'the switch alone',
    { limit_cpu: '0-3', limit_memory: '1GB' },
    { autoStart: true },
    {},
    { auto_start: true },
  ],
  ['a cleared limit', { limit_cpu: '2' }, { cpu: null }, {}, { limits_cpu: '' }],
  ['a number in place of a share', { limit_memory: '50%' }, { memory: 640 }, {}, { limits_memory: '640MiB' }],
  ['nothing of what changed elsewhere', { limit_cpu: '2' }, {}, { limit_cpu: '4', auto_start: true }, {}],
  ['nothing that the instance has by now', { limit_cpu: '2' }, { cpu: 4 }, { limit_cpu: '4' }, {}],
])('a save sends %s', (_case, began, typed, reloaded, change) => {
  expect(changeOf({ ...formOf(began), ...typed }, began, { ...began, ...reloaded })).toEqual(change);
});

const BUSY = { status: 'Running', state: { memory_mb: 600 } };

// 512 is below the 600 in use and 640 is not; a cleared limit and a virtual machine skip that
// comparison. A size of 20GB is not in GiB, so diskGigabytesOf cannot read it, and even 30 is
// refused.
test.each<[ConfigChange, VirtInstanceDetail, string | undefined]>([
  [{ limits_memory: '512MiB' }, BUSY, '内存限制不可低于当前用量（实例当前占用 600MB）'],
  [{ limits_memory: '640MiB' }, BUSY, undefined],
  [{ limits_memory: '' }, BUSY, undefined],
  [{ limits_memory: '512MiB' }, { ...BUSY, type: 'virtual-machine' }, undefined],
  [{ disk_size_gb: 30 }, { root_disk: { size: '30GiB' } }, '磁盘容量仅支持扩容（新值需大于当前值）'],
  [{ disk_size_gb: 30 }, { root_disk: { size: '20GB' } }, '磁盘容量仅支持扩容（新值需大于当前值）'],
])('%o on %o has the problem %s', (change, detail, problem) => {
  expect(problemOf(change, detail)).toBe(problem);
});
