/*
 * Runs the service credential requests from their handlers down to the database, with Electron
 * replaced by a stub. The database is opened and the handlers registered once, before both groups
 * of tests. The first test follows a credential through saving, replacing, lookup, listing and
 * deletion; the table after it sends bad input and expects the matching message.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { request } from '../../test/request';
import { database } from '../core/database';
import { registerServiceCredentialIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

const place = { nodeId: 3, serviceType: 'mysql', containerName: 'mysql8' };

beforeAll(async () => {
  await database.init();
  registerServiceCredentialIpc();
});

test('keeps one password for each container', async () => {
  const first = await request('serviceCredUpsert', { ...place, password: 'one' });
  // The padding is trimmed from both fields, so this finds the row of the first call and replaces
  // its password, keeping id and createdAt.
  const second = await request('serviceCredUpsert', {
    ...place,
    containerName: ' mysql8 ',
    password: ' two ',
  });
  expect(second).toMatchObject({ ...place, id: first.id, createdAt: first.createdAt, password: 'two' });
  await request('serviceCredUpsert', { ...place, nodeId: 4, password: 'other' });
  expect(await request('serviceCredFindByContainer', place)).toEqual(second);
  expect(await request('serviceCredFindByContainer', { ...place, containerName: 'MySQL8' })).toBeNull();

  const list = await request('serviceCredList');
  expect(list.map(({ nodeId }) => nodeId)).toEqual([3, 4]);
  expect(JSON.stringify(list)).not.toContain('password');
  // A null filter member counts as absent, so only the node narrows the list.
  expect(await request('serviceCredList', { nodeId: 4, serviceType: null })).toHaveLength(1);
  await request('serviceCredDelete', first.id);
  await expect(request('serviceCredDelete', first.id)).rejects.toThrow('未找到指定 id 的记录');
});

// Each row spoils one field of a valid request. The lengths 256 and 1025 are one above their
// limits.
test.each([
  [{ nodeId: undefined }, 'id 不能为空'],
  [{ nodeId: 0 }, 'id 必须是正整数'],
  [{ serviceType: ' ' }, 'serviceType 不能为空'],
  [{ serviceType: 5 }, 'serviceType 必须是字符串'],
  [{ serviceType: 'Redis' }, '不支持的服务类型: Redis（允许: redis, mysql, postgres, acme_account）'],
  [{ containerName: 'a'.repeat(256) }, 'containerName 长度不能超过 255 字符'],
  [{ password: '' }, 'password 不能为空'],
  [{ password: 'a'.repeat(1025) }, 'password 长度不能超过 1024 字符'],
])('refuses %j', async (wrong, message) => {
  await expect(request('serviceCredUpsert', { ...place, password: 'one', ...wrong })).rejects.toThrow(
    message,
  );
});
