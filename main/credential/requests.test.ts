/*
 * Drives the credential handlers through `request`, with Electron and the machine's id stubbed,
 * and looks into the store directly to see what was kept. The tests share one database that is
 * opened once, so rows stay for later tests, and so does the encryption that the last one switches
 * on.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { request } from '../../test/request';
import { database } from '../core/database';
import { enableEncryption } from '../safe/switch';
import { clearCache } from '../secrets/master-key';
import { validateCredentialId } from './checks';
import { registerCredentialIpc } from './requests';
import { detail } from './store';

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('../secrets/machine', () => ({ getMachineUUID: () => 'machine' }));

const credential = { name: ' 主机 ', type: 'ssh', config: { password: 'secret' } };

beforeAll(async () => {
  await database.init();
  registerCredentialIpc();
});

test('pages choose and change credentials without ever seeing a secret', async () => {
  const created = await request('credentialCreate', credential);
  // Has the same type but is disabled, so the simple list below must leave it out.
  await request('credentialCreate', { name: '停用', type: 'ssh', enabled: false });
  const { id } = created;
  // The comparison covers the whole reply: a `config` in it would fail here. The name has lost the
  // spaces that it was sent with.
  expect(created).toEqual({
    id,
    name: '主机',
    type: 'ssh',
    enabled: 1,
    createdAt: created.updatedAt,
    updatedAt: created.updatedAt,
  });
  expect(await request('credentialSimpleList', 'ssh')).toEqual([{ id, name: '主机' }]);

  // `other` is no field of a credential; it is dropped without an error because valid fields stand
  // beside it.
  const changed = await request('credentialUpdate', {
    id,
    enabled: 0,
    config: '{"password":"new"}',
    other: 1,
  });
  expect(changed).toMatchObject({ name: '主机', enabled: 0 });
  expect(JSON.stringify([changed, await request('credentialList')])).not.toContain('password');
  expect(detail(String(id))?.config).toBe('{"password":"new"}');

  expect(await request('credentialDelete', id)).toEqual({ success: true });
  expect(detail(id)).toBeNull();
  await expect(request('credentialDelete', id)).rejects.toThrow('未找到指定 id 的记录');
});

// The long values are each one over the limit: 256 for 255, 51 for the 50 that the type's pattern
// allows, and 65536 for 65535.
test.each([
  [{ name: ' ' }, 'name 不能为空'],
  [{ name: 'a'.repeat(256) }, 'name 长度不能超过 255 字符'],
  [{ type: undefined }, 'type 不能为空'],
  [{ type: 'SSH' }, 'type 格式不合法'],
  [{ type: 'a'.repeat(51) }, 'type 格式不合法'],
  [{ config: 'a'.repeat(65536) }, 'config 长度不能超过 65535 字符'],
])('refuses a credential with %j', async (wrong, message) => {
  await expect(request('credentialCreate', { ...credential, ...wrong })).rejects.toThrow(message);
});

test('a change needs a number as id, a field, and settings that can be read', async () => {
  const { id } = await request('credentialCreate', credential);
  // 1e16 is an integer, but its text has 17 digits, one more than `checkId` lets through. With
  // only `other` given, nothing is left to change after validation.
  const refused: [object, string][] = [
    [{ name: 'a' }, '缺少参数 id'],
    [{ id: String(id), name: 'a' }, 'id 必须是正整数且不超过 16 位'],
    [{ id: 1e16, name: 'a' }, 'id 必须是正整数且不超过 16 位'],
    [{ id, other: 1 }, '没有可更新的字段'],
    [{ id, config: 'no JSON' }, 'config 不是合法的 JSON'],
    [{ id, config: 5 }, 'config 类型不合法'],
    [{ id, config: null }, 'config 类型不合法'],
  ];
  for (const [change, message] of refused)
    await expect(request('credentialUpdate', change)).rejects.toThrow(message);
  // None of the refused changes may have touched the stored settings.
  expect(detail(id)?.config).toBe('{"password":"secret"}');
});

test.each([
  [null, '缺少参数 credentialId'],
  ['x', 'credentialId 必须是正整数'],
  [0, 'credentialId 必须是正整数'],
])('%j is no credential', (value, message) => {
  expect(() => validateCredentialId(value)).toThrow(message);
});

test('a credential is switched off even while its secret is locked', async () => {
  const { id } = await request('credentialCreate', credential);
  await enableEncryption('recovery', vi.fn(), vi.fn());
  expect(detail(id)?.config).toBe('{"password":"secret"}');
  // With `c1` gone from the table and the cache cleared, `detail` can no longer decrypt. The
  // update below still works because it reads and writes no `config`.
  database.run("DELETE FROM config WHERE key = 'crypto:c1'");
  clearCache();
  expect(() => detail(id)).toThrow('缺少加密数据 c1');
  expect(await request('credentialUpdate', { id, enabled: false })).toMatchObject({ enabled: 0 });
});
