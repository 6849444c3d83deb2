/*
 * Tests the countdown and the submission of ConfirmDeleteDialog on a fake clock. The tests open
 * and close it through modelValue, as a parent would, so an emitted update:modelValue can only be
 * the dialog's own wish to close.
 */
import { mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nextTick } from 'vue';
import ConfirmDeleteDialog from './ConfirmDeleteDialog.vue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const answer = () => document.querySelector<HTMLButtonElement>('.el-button--danger')!;
const wait = async (seconds: number) => {
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  await nextTick();
};

test('every opening waits its full time before the deletion can be confirmed', async () => {
  // Never settles, so the dialog stays busy once the deletion is confirmed.
  const submit = vi.fn(() => new Promise(() => {}));
  const dialog = mount(ConfirmDeleteDialog, {
    props: { modelValue: true, title: '删除备份', targetName: 'orders.sql', submit },
    global: { plugins: [ElementPlus] },
  });
  await wait(2);
  expect(document.body.textContent).toContain('确定要删除备份吗？');
  // 2 of 6 seconds have passed.
  expect(answer().textContent).toContain('确认 (4s)');

  await dialog.setProps({ modelValue: false });
  await wait(10);
  await dialog.setProps({ modelValue: true });
  // The 10 seconds spent closed do not count: after 5 new ones a second is still missing, and the
  // click does nothing.
  await wait(5);
  answer().click();
  expect(submit).not.toHaveBeenCalled();

  await wait(1);
  expect(answer().textContent).toContain('确认删除');
  answer().click();
  expect(submit).toHaveBeenCalledOnce();

  await nextTick();
  // While the submission runs, the close button must not close the dialog.
  document.querySelector<HTMLButtonElement>('.el-dialog__headerbtn')!.click();
  expect(dialog.emitted('update:modelValue')).toBeUndefined();
  dialog.unmount();
});

test('a failure stays in its own opening, and a late success closes no later one', async () => {
  let succeed = () => {};
  const submit = vi
    .fn<() => Promise<void>>()
    .mockRejectedValueOnce(new Error('磁盘只读'))
    .mockReturnValueOnce(new Promise((resolve) => (succeed = resolve)));
  const dialog = mount(ConfirmDeleteDialog, {
    props: { modelValue: true, seconds: 1, submit },
    global: { plugins: [ElementPlus] },
  });
  const reopen = async () => {
    await dialog.setProps({ modelValue: false });
    await dialog.setProps({ modelValue: true });
    await wait(1);
  };
  await wait(1);
  answer().click();
  await wait(0);
  expect(document.body.textContent).toContain('磁盘只读');

  await reopen();
  expect(document.body.textContent).not.toContain('磁盘只读');
  answer().click();
  // The second submission is still running when the dialog opens anew. Its success then belongs to
  // an earlier opening and must not close this one.
  await reopen();
  succeed();
  await wait(0);
  expect(submit).toHaveBeenCalledTimes(2);
  expect(dialog.emitted('update:modelValue')).toBeUndefined();
  dialog.unmount();
});
