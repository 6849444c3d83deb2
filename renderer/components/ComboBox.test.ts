/*
 * Checks that leaving a ComboBox emits the typed text without its outer spaces, even when it is
 * not among the options. An emptied field emits nothing, so the old value stays.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { afterEach, expect, test } from 'vitest';
import ComboBox from './ComboBox.vue';

enableAutoUnmount(afterEach);

test.each([
  [' mysql:8.4 ', [['mysql:8.4']]],
  ['', undefined],
])('leaving the field takes what was typed: %j', async (typed, taken) => {
  const options = [{ value: 'mysql:9', label: 'mysql:9' }];
  const box = mount(ComboBox, {
    props: { modelValue: 'mysql:9', options },
    global: { plugins: [ElementPlus] },
  });
  await box.get('input').trigger('focus');
  await box.get('input').setValue(typed);
  await box.get('input').trigger('blur');
  // Pending promises run before the events are read.
  await flushPromises();
  expect(box.emitted('update:modelValue')).toEqual(taken);
});
