import { writeFileSync } from 'node:fs';
import { afterEach, expect, test, vi } from 'vitest';
import { dataPath } from '../core/files';
import { clearL2Config, getL2Config, setL2Config } from './settings';

vi.mock('electron', () => import('../../test/electron-stub'));

afterEach(clearL2Config);

const good = { host: 'l2.example.org', mtlsPort: 19654, agentPort: 19655 };

test('keeps the settings until they are cleared', async () => {
  expect(getL2Config()).toBeNull();
  const saved = await setL2Config({ host: ' 10.0.0.1 ', mtlsPort: '19654', agentPort: '19655' });
  expect(saved).toMatchObject({ host: '10.0.0.1', mtlsPort: 19654, agentPort: 19655 });
  expect(getL2Config()).toEqual(saved);
  await clearL2Config();
  expect(getL2Config()).toBeNull();
  await clearL2Config();
  writeFileSync(dataPath('l2-config.json'), JSON.stringify({ ...good, mtlsPort: 0 }));
  expect(getL2Config()).toBeNull();
});

test.each([
  [null, '入参必须是对象'],
  [{ ...good, updatedAt: '' }, '未知字段: updatedAt'],
  [{ ...good, host: ' ' }, 'host 不能为空'],
  [{ ...good, host: 'a'.repeat(254) }, 'host 长度超限（最大 253）'],
  [{ ...good, host: 'a\u0007b' }, 'host 不能包含控制字符'],
  [{ ...good, host: 'a:19654' }, 'host 不能包含 : / @ ? # " % 或空格'],
  [{ ...good, mtlsPort: 65536 }, 'mtlsPort 必须是 1-65535 的整数'],
  [{ ...good, agentPort: '8.5' }, 'agentPort 必须是 1-65535 的整数'],
])('refuses %j', async (value, message) => {
  await expect(setL2Config(value)).rejects.toThrow(message);
  expect(getL2Config()).toBeNull();
});
