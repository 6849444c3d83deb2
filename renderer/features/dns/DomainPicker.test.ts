import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test } from 'vitest';
import { stubApi } from '@test/stub-api';
import DomainPicker from './DomainPicker.vue';

test.each([
  [{ domainId: 7, name: '' }, 'example.com'],
  [{ domainId: 8, name: '' }, 'ID 8（不在域名列表中）'],
  [undefined, '请选择域名'],
])('a stored choice %o is shown as %s', async (modelValue, shown) => {
  stubApi({ rainyunDnsDomainSimpleList: async () => [{ domainId: 7, name: 'example.com' }] });
  const picker = mount(DomainPicker, {
    props: {
      type: 'rainyun-key' as const,
      credentialId: 1,
      modelValue,
      'onUpdate:modelValue': (chosen) => picker.setProps({ modelValue: chosen }),
    },
    global: { plugins: [ElementPlus] },
  });
  await flushPromises();
  expect(picker.text()).toBe(shown);
});
