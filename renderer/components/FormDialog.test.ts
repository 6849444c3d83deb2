/*
 * Drives the dialog through the real document: open mounts it with a submit whose promises the
 * test settles by hand, press submits its form, and closings and errorBox read the outcome. A
 * press adds an entry to requests only if the dialog really calls submit, so the array's length
 * counts the requests and its index gives their order. The tests settle these entries late, with a
 * failure or with false, and check whether the dialog closes or shows the error.
 */
import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus, { ElFormItem } from 'element-plus';
import { afterEach, expect, test, vi } from 'vitest';
import { h, reactive } from 'vue';
import FormDialog from './FormDialog.vue';

// The dialog and its error are looked up in the whole document, so leftovers of one test would be
// found by the next.
afterEach(() => void (document.body.innerHTML = ''));

async function open(props: Partial<InstanceType<typeof FormDialog>['$props']> = {}) {
  const requests: { resolve: (outcome?: unknown) => void; reject: (failure: Error) => void }[] = [];
  const submit = vi.fn(() => new Promise((resolve, reject) => requests.push({ resolve, reject })));
  const dialog = mount(FormDialog, {
    props: { modelValue: true, title: '添加', failed: '添加失败', submit, showError: true, ...props },
    slots: { default: () => h(ElFormItem, { prop: 'name' }) },
    global: { plugins: [ElementPlus] },
  });
  await flushPromises();
  const press = async () => {
    document.querySelector('form')!.dispatchEvent(new Event('submit'));
    await flushPromises();
  };
  // Counts only what the dialog itself emits; a modelValue changed through setProps is not a
  // closing.
  return { dialog, requests, press, closings: () => dialog.emitted('update:modelValue')?.length ?? 0 };
}
const errorBox = () => document.querySelector('.el-alert')?.textContent;

test.each(['resolve', 'reject'] as const)(
  'a late reply (%s) leaves the next opening alone',
  async (ending) => {
    const { dialog, requests, press, closings } = await open();
    await press();
    await dialog.setProps({ modelValue: false });
    await dialog.setProps({ modelValue: true });
    await press();
    // The first request belongs to the opening that was closed above. Neither ending may close the
    // second opening or put an error in it, while that opening's own reply below still closes it.
    requests[0]![ending](new Error('已存在'));
    await flushPromises();
    expect([closings(), errorBox()]).toEqual([0, undefined]);

    requests[1]!.resolve();
    await flushPromises();
    expect(closings()).toBe(1);
  },
);

test('sends only a valid form, once at a time, and a locked dialog stays for the outcome', async () => {
  const model = reactive({ name: '' });
  const { requests, press, closings } = await open({
    model,
    rules: { name: { required: true } },
    lock: true,
  });
  await press();
  // The empty name breaks the required rule, so submit is not called.
  expect(requests).toHaveLength(0);

  model.name = 'web';
  await press();
  await press();
  expect(requests).toHaveLength(1);
  document.querySelector<HTMLButtonElement>('.el-dialog__headerbtn')!.click();
  // An empty message falls back to the text of the failed prop. The click on the close button
  // before it had no effect, because the request was still pending.
  requests[0]!.reject(new Error(''));
  await flushPromises();
  expect([closings(), errorBox()]).toEqual([0, '添加失败']);

  await press();
  // A result of false keeps the dialog open without an error, and the new attempt has cleared the
  // old one.
  requests[1]!.resolve(false);
  await flushPromises();
  expect([closings(), errorBox()]).toEqual([0, undefined]);
});

test('an inline error is no toast, and comes again after it was dismissed', async () => {
  const { requests, press } = await open({ showError: false, inlineError: true });
  for (const [attempt, reason] of ['正在使用', '仍在使用'].entries()) {
    await press();
    requests[attempt]!.reject(new Error(reason));
    await flushPromises();
    // The second round proves the return: the alert was dismissed at the end of the first, so a
    // display still set to none would fail here.
    expect(document.querySelector<HTMLElement>('.el-alert')!.style.display).toBe('');
    expect([errorBox(), document.querySelector('.el-message')]).toEqual([reason, null]);
    document.querySelector<HTMLElement>('.el-alert__close-btn')!.click();
  }
});
