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
  const dialog = mount(ConfirmDeleteDialog, {
    props: { modelValue: true, title: '删除备份', targetName: 'orders.sql' },
    global: { plugins: [ElementPlus] },
  });
  await wait(2);
  expect(document.body.textContent).toContain('确定要删除备份吗？');
  expect(answer().textContent).toContain('确认 (4s)');

  await dialog.setProps({ modelValue: false });
  await wait(10);
  await dialog.setProps({ modelValue: true });
  await wait(5);
  answer().click();
  expect(dialog.emitted('confirm')).toBeUndefined();

  await wait(1);
  expect(answer().textContent).toContain('确认删除');
  answer().click();
  expect(dialog.emitted('confirm')).toHaveLength(1);

  await dialog.setProps({ loading: true });
  document.querySelector<HTMLButtonElement>('.el-dialog__headerbtn')!.click();
  expect(dialog.emitted('update:modelValue')).toBeUndefined();
  dialog.unmount();
});
