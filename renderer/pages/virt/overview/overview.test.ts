/*
 * Checks the header's label, the wording of rules and sizes, and the polling cycle of the
 * overview. The first three call pure functions with tables of cases. The last runs the composable
 * in an effect scope with fake timers and a stubbed transport, and its steps build on each other:
 * each one changes the answer, moves the clock and looks at what was requested.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { effectScope, ref } from 'vue';
import type { VirtEnvironment } from '@/features/virt/types';
import { toast } from '@/lib/feedback';
import { stubApi } from '@test/stub-api';
import { incusTag } from './environment';
import { fmtMB, ruleLabel } from './formats';
import { useVirtOverview } from './useVirtOverview';

const SUPPORTED = { os: { supported: true } };

// The order of the checks is what counts here: a pending install hides LXD, and a ready node
// without a supported system still reads as unsupported.
test.each<[VirtEnvironment, string]>([
  [{ install: { state: 'pending' }, daemon: { type: 'lxd' } }, '初始化中 0%'],
  [{ daemon: { type: 'lxd' } }, '检测到 LXD'],
  [{ ready: true }, '系统不支持'],
  [{ ...SUPPORTED, install: { state: 'failed' } }, '未初始化'],
  [{ ...SUPPORTED, ready: true, install: { state: 'failed' } }, 'Incus 已停止'],
])('the header reads %o as %s', (env, label) => expect(incusTag(env, '').label).toBe(label));

test.each([
  ['kvr-virt:dns-udp', 'DNS'],
  ['kvr-virt:map:web:tcp:80', '映射 web'],
  ['kvr-virt:bind-src:2001:db8::7', '绑定出站 2001:db8::7'],
  ['bind:203.0.113.11', '绑定入站 203.0.113.11'],
  ['kvr-virt:other', 'other'],
])('the rule %s is labelled %s', (key, label) => expect(ruleLabel(key)).toBe(label));

test('a partition has a decimal only where it tells something', () => {
  expect([0, 512, 1536, 102_400, 1024 ** 2].map(fmtMB)).toEqual([
    '0',
    '512 MB',
    '1.5 GB',
    '100 GB',
    '1.0 TB',
  ]);
});

test('the cycle hurries during an installation, and only a read that the operator sees reports a failure', async () => {
  vi.useFakeTimers();
  const errorToast = vi.spyOn(toast, 'error').mockImplementation(() => undefined);
  // The transport looks at this at the time of a request, so a new value changes the next answer.
  let env: VirtEnvironment | Error = new Error('离线');
  const paths: unknown[] = [];
  stubApi({
    async transportHttp(_node, request) {
      paths.push(request?.path);
      if (env instanceof Error) throw env;
      return { status: 200, headers: {}, body: { success: true, data: env } };
    },
  });
  async function readWithin(milliseconds: number) {
    await vi.advanceTimersByTimeAsync(milliseconds);
    // Empties the list while returning it, so that each expectation sees only the requests since
    // the last one.
    return paths.splice(0);
  }
  const scope = effectScope();
  onTestFinished(() => scope.stop());
  const nodeId = ref('');
  const { envError } = scope.run(() => useVirtOverview(nodeId))!;

  nodeId.value = '1';
  await readWithin(0);
  env = new Error('仍然离线');
  // The failure of a quiet read leaves the message of the first one standing.
  await readWithin(30_000);
  expect(envError.value).toBe('离线');

  env = { install: { state: 'running' } };
  // Without readiness the cards that need Incus send no request.
  expect(await readWithin(30_000)).toEqual(['/virt/env', '/system']);
  expect(envError.value).toBe('');
  env = { ready: true };
  expect(await readWithin(5000)).toContain('/virt/instances');
  // The node is no longer installing, so the pause is back to 30 seconds: 29 pass in silence and
  // the next one brings the read.
  expect(await readWithin(29_000)).toEqual([]);

  env = new Error('又离线了');
  expect(await readWithin(1000)).toContain('/virt/env');
  expect(envError.value).toBe('');
  expect(errorToast).toHaveBeenCalledExactlyOnceWith('获取虚拟化环境失败: 离线');
});
