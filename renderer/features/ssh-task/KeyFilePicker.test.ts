/*
 * Mounts the picker with a parent that hands each emitted key back as `modelValue`, then chooses
 * files whose reads finish late or fail.
 */
import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test } from 'vitest';
import KeyFilePicker from './KeyFilePicker.vue';

test('the key is always that of the file that is named', async () => {
  const picker = mount(KeyFilePicker, {
    props: { modelValue: '', 'onUpdate:modelValue': (modelValue) => picker.setProps({ modelValue }) },
    global: { plugins: [ElementPlus] },
  });
  const choose = async (name: string, text: () => Promise<string>) => {
    const input = picker.find('input');
    // An input's `files` cannot simply be assigned a plain array, so it is redefined, and
    // `configurable` allows that again at the next choice.
    Object.defineProperty(input.element, 'files', { value: [{ name, text }], configurable: true });
    await input.trigger('change');
    await flushPromises();
  };
  const shown = () => [picker.props('modelValue'), picker.text().includes('id_rsa')];

  let finishSlow: (text: string) => void = () => {};
  await choose('slow.pem', () => new Promise((resolve) => (finishSlow = resolve)));
  await choose('id_rsa', async () => 'KEY');
  // The first file's text arrives after the second was chosen, and must not replace its key.
  finishSlow('SLOW');
  await flushPromises();
  expect(shown()).toEqual(['KEY', true]);

  // A failed read also drops the former key and name, so no old key stays under a new choice.
  await choose('unreadable', () => Promise.reject(new Error('NotReadable')));
  expect(shown()).toEqual(['', false]);
  expect(picker.text()).not.toContain('unreadable');
});
