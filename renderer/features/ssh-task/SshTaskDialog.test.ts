/*
 * Submits the dialog for one host, then closes and reopens it for another before the task has been
 * created. The stub for `ElDialog` always renders its slot, so the form is never unmounted in
 * between and has to be reset by the component.
 */
import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, onTestFinished, test } from 'vitest';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { stubApi } from '@test/stub-api';
import SshTaskDialog from './SshTaskDialog.vue';

test("reopened while it fades, it holds nothing of the last host, and that host's task is still shown", async () => {
  let create: (taskId: string) => void = () => {};
  stubApi({
    // Keeps the request open until the test calls `create`.
    taskCreateSsh: () => new Promise((resolve) => (create = resolve)),
    taskDetail: async () => null,
  });
  const dialog = mount(SshTaskDialog, {
    props: { modelValue: true, host: 'first.example', command: 'uninstall' },
    // A dialog keeps its content until it has faded.
    global: { plugins: [ElementPlus], stubs: { ElDialog: { template: '<div><slot /></div>' } } },
  });
  // The monitor is shared beyond this component, so it is closed even when an assertion fails.
  onTestFinished(useTaskMonitor().close);
  await dialog.find('input[type=password]').setValue('secret');
  await dialog.find('form').trigger('submit');
  await flushPromises();

  await dialog.setProps({ modelValue: false });
  await dialog.setProps({ modelValue: true, host: 'second.example', command: 'install' });
  const values = dialog
    .findAll<HTMLInputElement>('.el-input__inner, textarea')
    .map(({ element }) => element.value);
  // The empty fourth value is the password box, where 'secret' was typed for the first host.
  expect(values).toEqual(['second.example', '22', 'root', '', 'install']);

  create('task-1');
  await flushPromises();
  expect(useTaskMonitor().followed.value).toEqual({ id: 'task-1', target: '0' });
  // The late reply opens the monitor but must not close the dialog, which now belongs to the
  // second host.
  expect(dialog.emitted('update:modelValue')).toBeUndefined();
});
