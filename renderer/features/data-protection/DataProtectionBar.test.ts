import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import DataProtectionBar from './DataProtectionBar.vue';

const safeStatus = vi.fn();
const nodeCaExpiry = vi.fn();
stubApi({ safeStatus, nodeCaExpiry });

const expiry = (remainingHours: number) => ({
  notAfter: new Date('2046-11-02T09:30:00'),
  remainingHours,
  isExpired: remainingHours <= 0,
});
const OPEN = '暂未开启加密存储';
const VALID = 'mTLS 安全通信证书正常 (´▽`ʃ♡ƪ) 有效期至 2046/11/02 09:30';

beforeEach(() => {
  vi.useFakeTimers();
  safeStatus.mockResolvedValue(null);
  nodeCaExpiry.mockResolvedValue(expiry(49.5));
});
afterEach(() => vi.useRealTimers());

async function start() {
  const bar = mount(DataProtectionBar, { global: { plugins: [ElementPlus] }, attachTo: document.body });
  await flushPromises();
  const button = (name: string) =>
    [...document.querySelectorAll('button')].find(
      (it) => (it.getAttribute('aria-label') ?? it.textContent.trim()) === name,
    );
  return {
    bar,
    button,
    shown: () => bar.find('.banner').text(),
    after: (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000),
    async press(name: string) {
      button(name)!.click();
      await flushPromises();
    },
  };
}

test('tells both things in turn, and the operator may go ahead', async () => {
  const { bar, shown, after, press } = await start();
  expect(shown()).toContain(OPEN);
  await after(5);
  expect(shown()).toContain(VALID);
  await after(4);
  await press('下一条');
  expect(shown()).toContain(OPEN);
  await after(4);
  expect(shown()).toContain(OPEN);
  await after(1);
  expect(shown()).toContain(VALID);
  bar.unmount();
});

test.each([
  ['data of another device', false, expiry(49.5), '数据已加密，当前设备无法解密'],
  ['an authority that cannot be read', true, new Error('坏了'), '数据加密已开启'],
  ['a state that cannot be read', new Error('坏了'), new Error('坏了'), '尚不清楚数据是否加密存储'],
])('tells only of the encryption with %s', async (_case, status, authority, text) => {
  const answer = (value: unknown) =>
    value instanceof Error ? Promise.reject(value) : Promise.resolve(value);
  safeStatus.mockReturnValue(answer(status));
  nodeCaExpiry.mockReturnValue(answer(authority));
  const { bar, shown, after, button } = await start();
  expect(shown()).toContain(text);
  expect(button('下一条')).toBeUndefined();
  await after(5);
  expect(shown()).toContain(text);
  bar.unmount();
});

test.each([
  [49.5, '剩余 2 天', '2 天 1 小时'],
  [0, 'CA 证书已过期，请尽快重新生成', '已过期'],
])('an authority with %s hours left', async (hours, notice, remaining) => {
  nodeCaExpiry.mockResolvedValue(expiry(hours));
  const { bar, press } = await start();
  await press('下一条');
  await press('详情');
  const dialog = document.querySelector('[aria-label="CA 证书管理"]')!;
  expect(dialog.textContent).toContain(notice);
  expect(dialog.querySelector('.el-descriptions')!.textContent).toContain(remaining);
  bar.unmount();
});
