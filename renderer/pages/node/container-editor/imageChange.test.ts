/*
 * Checks which leftovers of the former image the note names, and when there is no note.
 */
import { expect, test } from 'vitest';
import { defaultForm } from './form';
import { imageChangeNote } from './imageChange';

/**
 * TZ stands before PATH, so it counts as the container's own and is not named.
 */
const env = ['TZ', 'PATH', 'APP_VERSION'].map((key) => ({ key, value: 'x' }));
/**
 * With these, 22 variables run from PATH on, more than the 15 that are named: PATH and 21 others.
 */
const many = Array.from({ length: 20 }, (_, index) => ({ key: `KEY_${index}`, value: 'x' }));
const form = { ...defaultForm(), image: 'app:2 ', env, cmd: 'python main.py' };

test.each([
  ['a new tag', 'app:1', form, '请先核对 PATH、APP_VERSION、启动命令：'],
  ["a template's own command", 'app:1', { ...form, appstoreId: 'redis' }, '请先核对 PATH、APP_VERSION：'],
  [
    'many variables',
    'app:1',
    { ...form, env: [...env, ...many] },
    '请先核对 PATH 及其后的 21 个变量、启动命令：',
  ],
  ['the same image', 'app:2', form, ''],
  ['an image whose variables were removed', 'app:1', { ...form, env: env.slice(0, 1) }, ''],
  ['an unknown former image', undefined, form, ''],
])('%s', (_name, formerImage, given, note) => {
  const said = imageChangeNote(formerImage, given);
  if (note) expect(said).toContain(note);
  else expect(said).toBe('');
});
