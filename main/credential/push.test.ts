/*
 * Runs `pushToL2` against an in-process fleet and checks the errors for a missing master, an
 * unusable credential and a refused push. The master is started midway, so the expectation about
 * missing configuration has to stay ahead of `startL2`.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startFleet } from '../../test/peers/fleet/in-process';
import { pushToL2 } from './push';
import { create } from './store';

vi.mock('electron', () => import('../../test/electron-stub'));

let fleet: Awaited<ReturnType<typeof startFleet>>;
beforeAll(async () => void (fleet = await startFleet()));
afterAll(() => fleet.stop());

const stored = (type: string, enabled: 0 | 1 = 1) =>
  create({ name: 'DNS', type, config: '{"key":"secret"}', enabled }).id;

test('hands a DNS key to the L2 master and believes what it answers', async () => {
  const id = stored('aliyun-key');
  await expect(pushToL2(id)).rejects.toThrow('未配置 L2 主控，请先在设置中配置');
  const master = await fleet.startL2();
  expect(await pushToL2(id)).toBe('aliyun');
  expect(master.calls.at(-1)).toMatchObject({
    path: '/credential/save',
    body: { id, name: 'DNS', provider: 'aliyun', config: { key: 'secret' } },
  });

  await expect(pushToL2(999)).rejects.toThrow('凭证不存在');
  await expect(pushToL2(stored('aliyun-key', 0))).rejects.toThrow('凭证已禁用');
  await expect(pushToL2(stored('s3'))).rejects.toThrow(
    '该凭证类型「s3」不支持推送，仅支持 aliyun-key / tencent-key / rainyun-key',
  );
  // A refusal under status 200 must fail as well, which is why `pushToL2` looks at `success`
  // besides the status; either way the master's own message surfaces.
  for (const status of [200, 500]) {
    master.faults.set('/credential', { refuse: '密钥无效', status });
    await expect(pushToL2(id)).rejects.toThrow('密钥无效');
  }
  // No message comes with this reply, so the text built from the status is thrown.
  master.faults.set('/credential', { missing: true });
  await expect(pushToL2(id)).rejects.toThrow('L2 返回错误 (HTTP 404)');
});
