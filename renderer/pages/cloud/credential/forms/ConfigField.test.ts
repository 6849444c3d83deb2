/*
 * Checks when ConfigField emits settled: not for a change and blur that arrive while the window
 * lacks the focus, but once when the field is left afterwards.
 */
import { mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, onTestFinished, test, vi } from 'vitest';
import ConfigField from './ConfigField.vue';

test('an address that was complete before another program came to the front is settled once its field is left', async () => {
  const field = mount(ConfigField, {
    props: { field: { name: 'host', label: '主机地址' }, modelValue: '' },
    global: { plugins: [ElementPlus] },
    attachTo: document.body,
  });
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  // Runs even if an expectation fails, so the mock cannot reach another test.
  onTestFinished(() => {
    hasFocus.mockRestore();
    field.unmount();
  });
  const box = field.find('input');
  box.element.focus();
  await box.setValue('10.0.0.1:2222');
  // The browser tells of the change now, and not again when the field is left.
  for (const event of ['change', 'blur']) await box.trigger(event);
  expect(field.emitted('settled')).toBeUndefined();

  hasFocus.mockReturnValue(true);
  // The triggered events left the input focused, so this call causes a real blur.
  box.element.blur();
  expect(field.emitted('settled')).toHaveLength(1);
});
