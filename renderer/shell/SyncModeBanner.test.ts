/*
 * Drives the banner with sync states and compares its text. The API is stubbed before anything is
 * mounted: answers to the initial question are held back in one list and the listeners for changes
 * kept in another, so the test decides which arrives first. The states are pushed one after
 * another through the same listener, and the late answer follows at the end.
 */
import { mount } from '@vue/test-utils';
import { expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import type { SyncStatus } from '@bridge/sync';
import { localDateTime } from '@/lib/times';
import { stubApi } from '@test/stub-api';
import SyncModeBanner from './SyncModeBanner.vue';

vi.mock('vue-router', () => ({ useRouter: () => ({}) }));

const answers: ((status: SyncStatus) => void)[] = [];
const listeners: ((status: SyncStatus) => void)[] = [];
stubApi({
  syncStatus: () => new Promise((resolve) => answers.push(resolve)),
  syncOnStatusChanged: (listener) => {
    listeners.push(listener);
    return () => {};
  },
});

const TIME = '2026-12-01T08:00:00.000Z';
const time = localDateTime(TIME);
/**
 * What both modes share in a state where nothing has happened yet; primary and replica lay their
 * changes over it.
 */
const progress = { seq: 0, lastResult: null, lastError: '', certRemainingHours: null };

const primary = (change: Partial<SyncStatus['primary']>) =>
  ({ mode: 'primary', primary: { ...progress, ...change } }) as SyncStatus;
/**
 * Ready unless a case says otherwise, since an identity that is not ready has a text of its own.
 */
const replica = (change: Partial<SyncStatus['replica']>) =>
  ({ mode: 'replica', replica: { ...progress, ready: true, ...change } }) as SyncStatus;

test('says how sync is doing, from one subscription, and never an older state after a newer one', async () => {
  const banner = mount(SyncModeBanner, { global: { stubs: { 'el-button': true } } });
  mount(SyncModeBanner, { global: { stubs: { 'el-button': true } } });
  // Two banners ask once and listen once between them, and show nothing before the first state is
  // known.
  expect([answers.length, listeners.length, banner.text()]).toEqual([1, 1, '']);

  const shown = async (status: SyncStatus) => {
    listeners[0]!(status);
    await nextTick();
    return banner.text();
  };
  // 47.6 hours read as 48 小时 but 48 as 2 天, so the change to days goes by the unrounded value.
  // With an expired certificate the last result picks the text: a failure is named, otherwise the
  // advice is to open the primary computer.
  const cases: [SyncStatus, string][] = [
    [primary({}), '上次上传 从未 · 上传未执行 · seq 0'],
    [primary({ lastUploadAt: TIME, lastResult: 'ok', seq: 4 }), `上次上传 ${time} · 上传成功 · seq 4`],
    [primary({ lastResult: 'error' }), '上次上传 从未 · 上传失败：未知错误 · seq 0'],
    [primary({ lastResult: 'newer_remote' }), '云端有更新的数据，本机的自动上传已停止'],
    [
      replica({ lastFetchedAt: TIME, lastResult: 'uptodate', certRemainingHours: 47.6 }),
      `上次同步 ${time} · 同步已是最新 · 证书剩余 48 小时`,
    ],
    [
      replica({ lastResult: 'error', lastError: '拒绝访问', certRemainingHours: 48 }),
      '上次同步 从未 · 同步失败：拒绝访问 · 证书剩余 2 天',
    ],
    [
      replica({ certRemainingHours: -1, lastResult: 'uptodate' }),
      '本机证书已过期，无法连接节点 · 请打开主端电脑',
    ],
    [
      replica({ certRemainingHours: -1, lastResult: 'error', lastError: '认证失败' }),
      '无法连接节点 · 同步失败：认证失败',
    ],
    [replica({ ready: false }), '身份未就绪'],
    [replica({ caChangedPending: true }), '云端数据 CA 指纹已变化'],
  ];
  for (const [status, text] of cases) expect(await shown(status)).toContain(text);

  // The answer to the first question comes after the pushed states and says primary; the banner
  // has to stay with the replica it was last told of.
  answers[0]!(primary({}));
  await nextTick();
  expect(banner.text()).toContain('副本端模式');
  expect(await shown({ mode: 'standalone' } as SyncStatus)).toBe('');
});
