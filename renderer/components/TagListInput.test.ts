/*
 * Types into the tag list as a user would and checks the lists it emits. An entry is taken on
 * Enter, on a paste or when the field is left; it is trimmed, normalised and dropped if blank or
 * already present. The tests differ mainly in how the box loses focus: element.blur() really moves
 * the focus, while trigger('blur') only sends the event. Those that depend on the active element
 * attach the component to the document.
 */
import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test } from 'vitest';
import { BETWEEN_NAMES, toASCIIHost } from '@/lib/toASCIIHost';
import TagListInput from './TagListInput.vue';

test('adds new, normalised entries, but not on the Enter that ends a composition', async () => {
  const list = mount(TagListInput, {
    props: { modelValue: ['a.test'], placeholder: '域名', normalize: (text: string) => text.toLowerCase() },
    global: { plugins: [ElementPlus] },
    attachTo: document.body,
  });
  const type = async (text: string) => {
    await list.find('.el-button').trigger('click');
    await list.find('input').setValue(text);
  };

  // The first text becomes a.test, which the list already holds, and the second is blank, so
  // leaving the field emits nothing for either.
  for (const text of [' A.test ', ' ']) {
    await type(text);
    list.find('input').element.blur();
    await flushPromises();
  }
  await type('B.test');
  // An Enter with isComposing set only confirms the input method's text, so B.test must stay in
  // the box until the plain Enter below.
  await list.find('input').trigger('keydown', { key: 'Enter', isComposing: true });
  expect(list.emitted('update:modelValue')).toBeUndefined();

  await list.find('input').trigger('keydown', { key: 'Enter' });
  expect(list.emitted('update:modelValue')).toEqual([[['a.test', 'b.test']]]);
  await flushPromises();
  // After Enter the focus is on the add button, ready for the next entry.
  expect(document.activeElement!.textContent).toBe('+ 添加');

  await type('');
  // A paste is split at both kinds of line break. A.test is a duplicate once normalised and the
  // blank line is dropped, so only c.test and d.test join the list.
  await list
    .find('input')
    .trigger('paste', { clipboardData: { getData: () => 'A.test\r\nC.test\n\nd.test\n' } });
  expect(list.emitted('update:modelValue')![1]).toEqual([['a.test', 'b.test', 'c.test', 'd.test']]);
});

test('takes several names at once, or keeps all in the box when one is refused', async () => {
  const list = mount(TagListInput, {
    props: {
      modelValue: ['a.test'],
      placeholder: '域名',
      separator: BETWEEN_NAMES,
      normalize: toASCIIHost,
    },
    global: { plugins: [ElementPlus] },
  });
  await list.find('.el-button').trigger('click');
  // One refused name holds back the good one too: nothing is emitted and the text stays as typed,
  // so it can be corrected.
  await list.find('input').setValue('b.test、c.test/path');
  await list.find('input').trigger('keydown', { key: 'Enter' });
  expect(document.body.textContent).toContain('“c.test/path”不是有效的域名或地址');
  expect(list.find('input').element.value).toBe('b.test、c.test/path');
  expect(list.emitted('update:modelValue')).toBeUndefined();

  // Both the Chinese and the Latin comma separate names here, and A.test is dropped as a duplicate
  // of a.test.
  await list.find('input').setValue('b.test、c.test, A.test');
  await list.find('input').trigger('keydown', { key: 'Enter' });
  expect(list.emitted('update:modelValue')).toEqual([[['a.test', 'b.test', 'c.test']]]);
});

test('keeps a half typed entry in the box while another program is in front', async () => {
  const list = mount(TagListInput, {
    props: { modelValue: [], placeholder: '域名' },
    global: { plugins: [ElementPlus] },
    attachTo: document.body,
  });
  await list.find('.el-button').trigger('click');
  const box = list.find('input');
  await box.setValue('a.te');
  // Unlike a field that is left, it stays the active one.
  await box.trigger('blur');
  await flushPromises();
  expect(box.element.value).toBe('a.te');
  await box.setValue('a.test');
  // This time the focus really leaves the box, so the entry is taken.
  box.element.blur();
  await flushPromises();
  expect(list.emitted('update:modelValue')).toEqual([[['a.test']]]);
  list.unmount();
});

test('stays as it is while another button is pressed', async () => {
  const list = mount(TagListInput, {
    props: { modelValue: [], placeholder: '域名' },
    global: { plugins: [ElementPlus] },
  });
  await list.find('.el-button').trigger('click');
  await list.find('input').setValue('a.test');
  // The button goes down outside the list and stays down, so the change has to wait for the
  // mouseup. Taking the entry at once could shift the layout under the pointer.
  window.dispatchEvent(new MouseEvent('mousedown'));
  // The list is not attached to the document, so its box cannot be the active element and this
  // event counts as leaving the field.
  await list.find('input').trigger('blur');
  await flushPromises();
  expect(list.find('input').exists()).toBe(true);
  window.dispatchEvent(new MouseEvent('mouseup'));
  await flushPromises();
  expect(list.text()).toBe('a.test+ 添加');
});
