import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { afterEach, expect, test, vi } from 'vitest';
import { request } from '../../test/request';
import { dataPath } from '../core/files';
import { registerMattersIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

registerMattersIpc();
const list = () => request('mattersList');
const save = (body: unknown) => request('mattersSave', body);

const file = dataPath('matters', 'matters.json');
afterEach(() => rmSync(dataPath(), { recursive: true, force: true }));

const matter = { id: 'a', title: ' 续费域名 ', time: '2025-03-07T09:00:00Z', isUrgent: true };

test('keeps the list as the page sent it, and says when it has changed since', async () => {
  const empty = await list();
  expect([empty.data, readFileSync(file, 'utf8')]).toEqual([[], '[]']);
  // Both begin from the same version.
  const replies = await Promise.all([
    save({ data: [matter], etag: empty.etag }),
    save({ data: [], etag: empty.etag }),
  ]);
  expect(replies).toMatchObject([
    { success: true },
    { success: false, code: 'ETAG_MISMATCH', message: '内容已变更' },
  ]);
  expect(await list()).toMatchObject({ data: [matter], etag: (replies[0] as { etag: string }).etag });
  expect(await save({ data: [] })).toMatchObject({ success: true });
});

test('takes no more and no other items than the card can show', async () => {
  expect(await save({ data: Array(6).fill({ ...matter, title: ` ${'题'.repeat(64)} ` }) })).toMatchObject({
    success: true,
  });
  const before = readFileSync(file, 'utf8');
  expect(await save({})).toMatchObject({ code: 'EINVAL', message: '数据必须为数组' });
  expect(await save({ data: Array(7).fill(matter) })).toMatchObject({ code: 'LIMIT_EXCEEDED' });
  const wrong = [
    { title: '题'.repeat(65) },
    { title: ' ' },
    { content: 'x'.repeat(1025) },
    { time: '' },
    { time: true },
    { time: Infinity },
    { isUrgent: 'true' },
  ];
  for (const change of wrong)
    expect(await save({ data: [{ ...matter, ...change }] }), JSON.stringify(change)).toMatchObject({
      code: 'EINVAL',
      message: '字段不合法或长度超限',
    });
  expect(readFileSync(file, 'utf8')).toBe(before);
});

test('a damaged list is put aside, not thrown away', async () => {
  mkdirSync(dataPath('matters'), { recursive: true });
  writeFileSync(file, '{"not": "a list"}');
  expect((await list()).data).toEqual([]);
  expect(readFileSync(file, 'utf8')).toContain('not');

  writeFileSync(file, '[{"title": "重要", }]');
  expect((await list()).data).toEqual([]);
  const [aside] = readdirSync(dataPath('matters')).filter((name) => name !== 'matters.json');
  expect(readFileSync(dataPath('matters', aside!), 'utf8')).toContain('重要');
});
